import { createDebouncer } from "../../core/async/debounce";
import { isIosDevice } from "../../core/platform/device/device-traits";
import { classifyEnvironment, readEnvironmentSignals } from "../../core/platform/device/env-profile";

/** More than the least gap between two tones, since the context's clock stands still while it rests. */
const REST_AFTER_MS = 5000;
/** Wireless headphones fall asleep while the context rests, and take longer to wake than a tone lasts. */
const WAKE_SECONDS = 0.3;

/** Both times are by the context's own clock. */
interface AudioOutput {
  context: AudioContext;
  awakeAt: number;
  /** What was missed while away comes in all at once, and its tones would add up to a bang. */
  quietUntil: number;
}

let output: AudioOutput | undefined;
let comingToRest: Promise<void> | undefined;

/** A context that runs wakes the processor hundreds of times a second, also while it is silent. */
const rest = createDebouncer(() => {
  // Other browsers may want a click before it sounds again, and the next alert would be silent.
  if (!["chromium", "gecko"].includes(classifyEnvironment(readEnvironmentSignals()).engine)) return;
  comingToRest = output?.context.suspend().catch(() => {});
}, REST_AFTER_MS);

async function startOutput(): Promise<void> {
  try {
    output ??= { context: new AudioContext(), awakeAt: 0, quietUntil: 0 };
    const started = output;
    // Until then it may still call itself running.
    await comingToRest;
    if (started.context.state !== "running") {
      await started.context.resume();
      if (comingToRest) started.awakeAt = started.context.currentTime + WAKE_SECONDS;
    }
    rest.schedule();
  } catch {
    // Only the context's own state says whether it can sound.
  }
}

/** Null where there is no audio output, or while the browser keeps it suspended. */
export async function getRunningOutput(): Promise<AudioOutput | null> {
  // An iPhone starts it only in a touch, and the alert would sound then, when it is no news any more.
  if (!isIosDevice()) await startOutput();
  return output?.context.state === "running" ? output : null;
}

/** An iPhone's context comes back from another app silent, whatever it says of itself. The next touch opens a new one. */
function dropOutput(): void {
  output?.context.close().catch(() => {});
  output = undefined;
}

/**
 * Browsers let audio start only inside a user's gesture; the first one is used so that later beeps may sound. An iPhone
 * needs one after each look at another app, and counts a touch when it ends.
 */
export function installAudioUnlock(): void {
  const isIos = isIosDevice();
  for (const name of ["pointerdown", isIos ? "touchend" : "touchstart", "keydown"]) {
    window.addEventListener(name, startOutput, { capture: true, once: !isIos, passive: true });
  }
  if (isIos) document.addEventListener("visibilitychange", dropOutput);
}
