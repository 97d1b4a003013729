export function stopEvent(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

/** Also keeps the event from the other listeners of the same element. */
export function stopEventImmediate(event: Event): void {
  stopEvent(event);
  event.stopImmediatePropagation();
}
