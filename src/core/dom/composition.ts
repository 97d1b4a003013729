const KEY_CODE_OF_INPUT_METHOD = 229;

/**
 * Whether a key belongs to an input method, such as the Enter that takes a suggested word. Only the old key code tells:
 * phone keyboards still compose the last word when their user presses "send", and Safari ends the composition before it
 * reports the Enter that took the suggestion.
 */
export function isInputMethodKey(event: KeyboardEvent): boolean {
  return event.keyCode === KEY_CODE_OF_INPUT_METHOD;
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
