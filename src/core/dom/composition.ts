const KEY_CODE_OF_INPUT_METHOD = 229;

/**
 * Whether a key belongs to an input method, such as the Enter that takes a suggested word. Safari ends the composition
 * before it reports that Enter, and tells it from a real one only by the old key code.
 */
export function isComposing(event: KeyboardEvent): boolean {
  return event.isComposing || event.keyCode === KEY_CODE_OF_INPUT_METHOD;
}
