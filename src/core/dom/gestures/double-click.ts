/** The second click of a double click means the same. */
export const DOUBLE_CLICK_MS = 500;
