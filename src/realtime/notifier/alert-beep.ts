import { createDebouncer } from "../../core/async/debounce";
import { classifyEnvironment, readEnvironmentSignals } from "../../core/platform/device/env-profile";

const TONES = {
  message: { hertz: 880, seconds: 0.08 },
  invite: { hertz: 740, seconds: 0.08 },
  auth: { hertz: 660, seconds: 0.08 },
  system: { hertz: 520, seconds: 0.06 },
};

// An exponential ramp can neither start nor end at zero.
const SILENT_GAIN = 0.0001;
const PEAK_GAIN = 0.12;
const RAMP_SECONDS = 0.01;
const MIN_GAP_SECONDS = 1;
/** More than the least gap between two tones, since the context's clock stands still while it rests. */
const REST_AFTER_MS = 5000;
/** Wireless headphones fall asleep while the context rests, and take longer to wake than a tone lasts. */
const WAKE_SECONDS = 0.3;

export type AlertKind = keyof typeof TONES;

let sharedContext: AudioContext | undefined;
/** By the context's clock. What was missed while away comes in all at once, and its tones would add up to a bang. */
let quietUntil = 0;
/** By the same clock. */
let awakeAt = 0;
let comingToRest: Promise<void> | undefined;

/** A context that runs wakes the processor hundreds of times a second, also while it is silent. */
const rest = createDebouncer(() => {
  // Other browsers may want a click before it sounds again, and the next alert would be silent.
  if (!["chromium", "gecko"].includes(classifyEnvironment(readEnvironmentSignals()).engine)) return;
  comingToRest = sharedContext?.suspend().catch(() => {});
}, REST_AFTER_MS);

/** Null where there is no audio output, or while the browser keeps it suspended. */
async function runningContext(): Promise<AudioContext | null> {
  try {
    sharedContext ??= new AudioContext();
    // Until then it may still call itself running.
    await comingToRest;
    if (sharedContext.state !== "running") {
      await sharedContext.resume();
      if (comingToRest) awakeAt = sharedContext.currentTime + WAKE_SECONDS;
    }
  } catch {
    // Only the context's own state says whether it can sound.
  }
  if (sharedContext?.state !== "running") return null;
  rest.schedule();
  return sharedContext;
}

export async function playAlertBeep(kind: AlertKind = "message"): Promise<void> {
  const context = await runningContext();
  if (!context) return;
  const { hertz, seconds } = TONES[kind];
  const start = Math.max(context.currentTime, awakeAt);
  if (start < quietUntil) return;
  quietUntil = start + MIN_GAP_SECONDS;

  const volume = context.createGain();
  volume.gain.setValueAtTime(SILENT_GAIN, start);
  volume.gain.exponentialRampToValueAtTime(PEAK_GAIN, start + RAMP_SECONDS);
  volume.gain.exponentialRampToValueAtTime(SILENT_GAIN, start + seconds);
  volume.connect(context.destination);

  const oscillator = context.createOscillator();
  oscillator.frequency.value = hertz;
  oscillator.connect(volume);
  oscillator.start(start);
  oscillator.stop(start + seconds + RAMP_SECONDS);
}

function unlockAudio(): void {
  void runningContext();
}

/** Browsers let audio start only inside a user's gesture; the first one is used so that later beeps may sound. */
export function installAudioUnlock(): void {
  for (const name of ["pointerdown", "touchstart", "keydown"]) {
    window.addEventListener(name, unlockAudio, { capture: true, once: true, passive: true });
  }
}
