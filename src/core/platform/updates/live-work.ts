/** Work that no restart can carry over, such as a call or a recording. */
const probes = new Set<() => boolean>();

/** Keeps the client from recovering by a reload for as long as the probe answers true. */
export function protectLiveWork(isUnderWay: () => boolean): void {
  probes.add(isUnderWay);
}

export function hasLiveWork(): boolean {
  return [...probes].some((isUnderWay) => isUnderWay());
}
