/**
 * Searches upwards from the target itself; null if that is no `Element`, such as the document.
 */
export function closestToTarget({ target }: Pick<Event, "target">, selector: string): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>(selector) : null;
}
