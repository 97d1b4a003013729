import { hasUnsavedForm } from "../../dom/fields/unsaved-form";

/** What no restart can carry over: a call, a recording, an edit, a form, a file on its way, or a sound that is heard. */
const probes = new Set<() => boolean>();

/** Keeps the client from recovering by a reload for as long as the probe answers true. */
export function protectLiveWork(isUnderWay: () => boolean): void {
  probes.add(isUnderWay);
}

/** Muted previews loop for ever, and nobody misses them. */
function isSoundPlaying(): boolean {
  const players = document.querySelectorAll<HTMLMediaElement>("audio, video");
  return [...players].some(({ paused, muted }) => !paused && !muted);
}

export function hasLiveWork(): boolean {
  return isSoundPlaying() || hasUnsavedForm() || [...probes].some((isUnderWay) => isUnderWay());
}
