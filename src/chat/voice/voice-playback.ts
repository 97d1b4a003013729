// What all voice players of the page share: the chosen speed, who is playing, and a click that waits for its file.

import { deviceStorage } from "../../core/platform/storage";
import { asNumber } from "../../core/readers";

const RATE_KEY = "tolvira.voice.playback_rate.v1";
const VOICE_PLAYBACK_RATES = [1, 1.5, 2] as const;
/** Half the distance between two rates. */
const SNAP_DISTANCE = 0.25;
const AUTOPLAY_INTENT_MS = 30_000;

let activeVoice: HTMLAudioElement | null = null;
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

/** For a recording: nothing goes on playing, nor starts once its file has arrived. */
export function pauseActiveVoicePlayback(): void {
  autoplayIntent = null;
  activeVoice?.pause();
}

export function setActiveVoicePlayback(audio: HTMLAudioElement): void {
  if (activeVoice !== audio) activeVoice?.pause();
  activeVoice = audio;
}

export function clearActiveVoicePlayback(audio: HTMLAudioElement): void {
  if (activeVoice === audio) activeVoice = null;
}

/** The user pressed play on a file that is not on the device yet. */
export function recordVoiceAutoplayIntent(fileId: string): void {
  autoplayIntent = { fileId, at: Date.now() };
}

/** True once, and only while the user can still be expected to wait for the sound. */
export function consumeVoiceAutoplayIntent(fileId: string): boolean {
  if (!fileId || autoplayIntent?.fileId !== fileId) return false;
  const waitedMs = Date.now() - autoplayIntent.at;
  autoplayIntent = null;
  return waitedMs <= AUTOPLAY_INTENT_MS;
}
