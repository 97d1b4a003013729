const KEY_CODE_OF_INPUT_METHOD = 229;

/**
 * Whether a key belongs to an input method, such as the Enter that takes a suggested word. Safari ends the composition
 * before it reports that Enter, and tells it from a real one only by the old key code.
 */
export function isComposing(event: KeyboardEvent): boolean {
  return event.isComposing || event.keyCode === KEY_CODE_OF_INPUT_METHOD;
}

/**
 * Reports edits to a listener that changes the field's text. What an input method is composing is reported at its end: it
 * would go on with its own version, and double the text.
 */
export function listenToComposedText(target: HTMLElement, listener: (event: Event) => void): void {
  target.addEventListener("input", (event) => {
    if (!(event instanceof InputEvent && event.isComposing)) listener(event);
  });
  target.addEventListener("compositionend", listener);
}
