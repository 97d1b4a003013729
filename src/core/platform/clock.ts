/**
 * The unit of message times: seconds, with the millisecond fraction kept. Everything else counts in `Date.now()`, except
 * for pauses that must not last for hours when the device's clock is set back: they are measured by `performance.now()`.
 */
export function nowSeconds(): number {
  return Date.now() / 1000;
}
