/** The bytes at these positions as one number, the highest byte first. NaN where the picture ends before. */
function numberAt(bytes: string, ...positions: number[]): number {
  return positions.reduce((sum, position) => sum * 256 + bytes.charCodeAt(position), 0);
}

/** Tables and comments may come before the frame, which tells the size. Each tells its own length. */
function jpegSides(bytes: string): number[] {
  let at = 2;
  while (/^\xff[\xc4\xcc\xdb\xdd\xe0-\xef\xfe]/.test(bytes.slice(at, at + 2)))
    at += 2 + numberAt(bytes, at + 2, at + 3);
  const hasFrame = /^\xff[\xc0-\xcf]/.test(bytes.slice(at, at + 2));
  return hasFrame ? [numberAt(bytes, at + 7, at + 8), numberAt(bytes, at + 5, at + 6)] : [];
}

function webpSides(bytes: string): number[] {
  const chunk = bytes.slice(12, 16);
  if (chunk === "VP8X") return [numberAt(bytes, 26, 25, 24) + 1, numberAt(bytes, 29, 28, 27) + 1];
  if (chunk === "VP8 ") return [numberAt(bytes, 27, 26) & 0x3fff, numberAt(bytes, 29, 28) & 0x3fff];
  const packed = numberAt(bytes, 24, 23, 22, 21);
  return chunk === "VP8L" ? [(packed & 0x3fff) + 1, ((packed >>> 14) & 0x3fff) + 1] : [];
}

/** Width and height, as a PNG, JPEG or WebP tells them before it is decoded; nothing for any other picture. */
export function readPictureSides(bytes: string): number[] {
  if (bytes.startsWith("\x89PNG")) return [numberAt(bytes, 16, 17, 18, 19), numberAt(bytes, 20, 21, 22, 23)];
  if (bytes.startsWith("\xff\xd8")) return jpegSides(bytes);
  return /^RIFF.{4}WEBP/s.test(bytes) ? webpSides(bytes) : [];
}
