const uint32 = (value: number) =>
  String.fromCharCode(value >>> 24, (value >>> 16) & 255, (value >>> 8) & 255, value & 255);

/** A PNG as far as its size, and `padding` characters in place of the rest. */
export function pngUrl({ width = 128, height = 128, padding = 0 } = {}): string {
  const start = btoa(`\x89PNG\r\n\x1a\n\0\0\0\rIHDR${uint32(width)}${uint32(height)}`);
  return `data:image/png;base64,${start}${"A".repeat(padding)}`;
}
