// What all voice players of the page share: the chosen speed, who is playing, and a click that waits for its file.

import type { AppState } from "../../core/model/app-state";
import type { FileTransfer } from "../../core/model/files";
import { type ChatMessage, fileOf } from "../../core/model/message";
import { isSessionOver } from "../../core/model/state/account/online";
import { deviceStorage } from "../../core/platform/storage";
import { asNumber } from "../../core/readers";
import type { Store } from "../../core/store";

const RATE_KEY = "tolvira.voice.playback_rate.v1";
const VOICE_PLAYBACK_RATES = [1, 1.5, 2] as const;
/** Half the distance between two rates. */
const SNAP_DISTANCE = 0.25;
const AUTOPLAY_INTENT_MS = 30_000;

/** The sound that plays or has played last. */
let latestVoice: { audio: HTMLAudioElement; player: HTMLElement } | null = null;
let autoplayIntent: { fileId: string; at: number } | null = null;

function snapRate(value: unknown): number {
  const rate = asNumber(value) ?? 1;
  return VOICE_PLAYBACK_RATES.find((choice) => rate <= choice + SNAP_DISTANCE) ?? Math.max(...VOICE_PLAYBACK_RATES);
}

export function getVoicePlaybackRate(): number {
  return snapRate(deviceStorage.get(RATE_KEY));
}

function setVoicePlaybackRate(rate: number): number {
  deviceStorage.set(RATE_KEY, String(rate));
  return rate;
}

export function cycleVoicePlaybackRate(current = getVoicePlaybackRate()): number {
  return setVoicePlaybackRate(VOICE_PLAYBACK_RATES.find((rate) => rate > snapRate(current)) ?? 1);
}

export function applyVoicePlaybackRate(audio: HTMLAudioElement): void {
  audio.playbackRate = getVoicePlaybackRate();
}

/** Nothing goes on playing, nor starts once its file has arrived. */
export function pauseActiveVoicePlayback(): void {
  autoplayIntent = null;
  latestVoice?.audio.pause();
}

/**
 * Browsers pause a sound that leaves the page, as a line does when its reader goes to another chat. So the sound lies
 * outside its player for as long as it plays.
 */
export function setActiveVoicePlayback(audio: HTMLAudioElement, player: HTMLElement): void {
  if (audio.parentElement === document.body) return;
  if (latestVoice?.audio !== audio) latestVoice?.audio.pause();
  latestVoice = { audio, player };
  document.body.append(audio);
}

export function clearActiveVoicePlayback(audio: HTMLAudioElement, player: HTMLElement): void {
  if (audio.parentElement !== player) player.append(audio);
}

/** The player of the sound that plays or has played last. Its line may have left the page meanwhile. */
export function getLatestPlayer(): HTMLElement | null {
  return latestVoice?.player ?? null;
}

function hasLineOf({ conversations }: AppState, transfer: FileTransfer | undefined): boolean {
  const showsFile = (line: ChatMessage) => {
    const file = fileOf(line);
    return file?.fileId ? file.fileId === transfer?.id : file?.localId === transfer?.localId;
  };
  return transfer !== undefined && Object.values(conversations).some((lines) => lines.some(showsFile));
}

/** Whether this change has taken the message that plays. Opening a chat only drops older lines of the others. */
function isDeleted(url: string, before: AppState, after: AppState): boolean {
  const opensChat = after.selected !== null && after.selected !== before.selected;
  if (before.conversations === after.conversations || opensChat) return false;
  const transfer = before.fileTransfers.find((candidate) => candidate.url === url);
  return hasLineOf(before, transfer) && !hasLineOf(after, transfer);
}

/** What plays on without its line ends with its message and with the session, and makes way for a call. */
export function installVoiceEnd(store: Store): void {
  let before = store.get();
  store.subscribe(() => {
    const [former, state] = [before, store.get()];
    before = state;
    if (!latestVoice || latestVoice.audio.paused) return;
    const isCalled = state.modal?.kind === "call";
    if (isSessionOver(state) || isCalled || isDeleted(latestVoice.audio.src, former, state)) pauseActiveVoicePlayback();
  });
}

/** The user pressed play on a file that is not on the device yet. */
export function recordVoiceAutoplayIntent(fileId: string): void {
  autoplayIntent = { fileId, at: Date.now() };
}

/** The user has played something else since. */
export function dropVoiceAutoplayIntent(): void {
  autoplayIntent = null;
}

/** True once, and only while the user can still be expected to wait for the sound. */
export function consumeVoiceAutoplayIntent(fileId: string): boolean {
  if (!fileId || autoplayIntent?.fileId !== fileId) return false;
  const waitedMs = Date.now() - autoplayIntent.at;
  autoplayIntent = null;
  return waitedMs <= AUTOPLAY_INTENT_MS;
}
