import { getRunningOutput } from "./audio-output";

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
/** Firefox passes a tone on only when the page has done its present work. What should have sounded by then is lost. */
const LEAD_SECONDS = 0.05;

export type AlertKind = keyof typeof TONES;

export async function playAlertBeep(kind: AlertKind = "message"): Promise<void> {
  const output = await getRunningOutput();
  if (!output) return;
  const { context, awakeAt, quietUntil } = output;
  const { hertz, seconds } = TONES[kind];
  const start = Math.max(context.currentTime + LEAD_SECONDS, awakeAt);
  if (start < quietUntil) return;
  output.quietUntil = start + MIN_GAP_SECONDS;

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
