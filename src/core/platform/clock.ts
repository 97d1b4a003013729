export function nowMs(): number {
  return Date.now();
}

/** The unit of message times: seconds, with the millisecond fraction kept. */
export function nowSeconds(): number {
  return Date.now() / 1000;
}
