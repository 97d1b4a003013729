/** The unit of message times: seconds, with the millisecond fraction kept. Everything else counts in `Date.now()`. */
export function nowSeconds(): number {
  return Date.now() / 1000;
}
