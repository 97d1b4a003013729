import { buildElement, classNames } from "../../core/dom/build-element";
import { stopEvent } from "../../core/dom/stop-event";
import { formatMinutesAndSeconds } from "../../core/format/time/duration";
import { clamp } from "../../core/numbers";
import { buildVoiceControls, type VoiceControls, type VoicePlayerOptions } from "./voice-controls";
import {
  applyVoicePlaybackRate,
  clearActiveVoicePlayback,
  consumeVoiceAutoplayIntent,
  cycleVoicePlaybackRate,
  getVoicePlaybackRate,
  setActiveVoicePlayback,
} from "./voice-playback";

const PLAY_LABEL = "Воспроизвести";
const UNPLAYABLE = "Не удалось воспроизвести";

/** Only recordings made in the app get a speed of their own; music always plays as it is. */
const ADJUSTABLE_NAME = /^voice(_|-note)/i;

function formatVoiceTime(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.round(seconds)) : 0;
  return formatMinutesAndSeconds(whole);
}

function formatPlaybackRateLabel(rate: number): string {
  return `${rate}x`;
}

/** Keeps the click from the bubble underneath, which has handlers of its own. */
function onOwnClick(button: HTMLElement, handle: (event: MouseEvent) => void): void {
  button.addEventListener("click", (event) => {
    stopEvent(event);
    handle(event);
  });
}

function renderSpeedButton(audio: HTMLAudioElement | null): HTMLElement {
  const attributes = { class: "btn chat-voice-speed", type: "button", "aria-label": "Скорость воспроизведения" };
  const button = buildElement("button", attributes);
  const showRate = (rate: number) => button.replaceChildren(formatPlaybackRateLabel(rate));
  showRate(getVoicePlaybackRate());
  onOwnClick(button, () => {
    const rate = cycleVoicePlaybackRate(audio?.playbackRate || undefined);
    showRate(rate);
    if (audio) audio.playbackRate = rate;
  });
  if (audio) {
    // Another player may have changed the shared speed since this one was drawn.
    for (const type of ["loadedmetadata", "play"]) {
      audio.addEventListener(type, () => {
        applyVoicePlaybackRate(audio);
        showRate(audio.playbackRate);
      });
    }
  }
  return button;
}

function connectTimeline(audio: HTMLAudioElement, { root, track, time }: VoiceControls): void {
  const knownDuration = () => (Number.isFinite(audio.duration) ? audio.duration : 0);

  function showPosition(position: number): void {
    const duration = knownDuration();
    const percent = duration > 0 ? clamp(Math.round((position / duration) * 100), 0, 100) : 0;
    root.style.setProperty("--voice-progress", `${percent}%`);
    time.textContent = formatVoiceTime(duration - position);
  }

  // A fresh recording may report an endless duration at first and correct it later.
  for (const type of ["loadedmetadata", "durationchange", "timeupdate"]) {
    audio.addEventListener(type, () => {
      // A player that has failed reports its position too, and the failure must stay readable.
      if (!audio.error) showPosition(audio.ended ? 0 : audio.currentTime);
    });
  }
  audio.addEventListener("ended", () => showPosition(0));
  onOwnClick(track, ({ clientX }) => {
    const { left, width } = track.getBoundingClientRect();
    if (width > 0 && knownDuration() > 0) audio.currentTime = clamp((clientX - left) / width, 0, 1) * knownDuration();
  });
  track.disabled = false;
  showPosition(0);
}

function connectPlayButton(audio: HTMLAudioElement, { root, play, time }: VoiceControls, startAtOnce: boolean): void {
  function setPlaying(playing: boolean): void {
    if (playing) setActiveVoicePlayback(audio, root);
    else clearActiveVoicePlayback(audio, root);
    root.dataset.voiceState = playing ? "playing" : "paused";
    play.setAttribute("aria-label", playing ? "Пауза" : PLAY_LABEL);
  }

  function pause(): void {
    audio.pause();
    setPlaying(false);
  }

  /** The browser cannot decode the sound, and sends no "pause" for that. */
  function fail(): void {
    pause();
    time.textContent = UNPLAYABLE;
  }

  function start(): void {
    // A player that has failed once plays nothing until it has loaded its file anew.
    if (audio.error) audio.load();
    setPlaying(true);
    audio.play().catch(() => (audio.error ? fail() : setPlaying(false)));
  }

  audio.addEventListener("play", () => setPlaying(true));
  for (const type of ["pause", "ended"]) audio.addEventListener(type, () => setPlaying(false));
  audio.addEventListener("error", () => root.dataset.voiceState === "playing" && fail());
  onOwnClick(play, () => (audio.paused ? start() : pause()));
  if (startAtOnce) start();
}

function describePlayButton({ url, fileId }: VoicePlayerOptions): string {
  if (url) return PLAY_LABEL;
  return fileId ? "Загрузить и воспроизвести" : "Недоступно";
}

/** Without an address the play button is left to the chat's click handling, which fetches the file. */
export function renderVoicePlayer(options: VoicePlayerOptions): HTMLElement {
  const { url, fileId, name, size, mime, msgIdx } = options;
  const controls = buildVoiceControls(fileId, describePlayButton(options), {
    class: classNames("chat-voice", !url && "chat-voice-placeholder"),
    "data-voice-url": url,
    ...(fileId && { "data-name": name, "data-size": size, "data-mime": mime, "data-msg-idx": msgIdx }),
  });
  const audio = url ? buildElement("audio", { class: "chat-voice-audio", src: url, preload: "metadata" }) : null;
  if (ADJUSTABLE_NAME.test(name)) controls.root.append(renderSpeedButton(audio));
  if (!audio) {
    controls.play.disabled = !fileId;
    return controls.root;
  }

  controls.root.append(audio);
  if (typeof audio.play !== "function") return controls.root;
  controls.play.disabled = false;
  connectTimeline(audio, controls);
  connectPlayButton(audio, controls, consumeVoiceAutoplayIntent(fileId ?? ""));
  return controls.root;
}
