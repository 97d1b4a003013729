/** A hue from 0 to 359 that is always the same for the same text. */
export function avatarHue(text: string): number {
  let hue = 0;
  for (let index = 0; index < text.length; index += 1) hue = (hue * 31 + text.charCodeAt(index)) % 360;
  return hue;
}
