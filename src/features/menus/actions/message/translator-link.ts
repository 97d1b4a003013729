import { getBuildSetting } from "../../../../core/platform/network/build-settings";

const DEFAULT_TRANSLATOR_URL = "https://translate.google.com/";
const MAX_TEXT_LENGTH = 1800;
const LONE_SURROGATES = /\p{Surrogate}/gu;

export function translatorLink(text: string): string {
  // The cut may halve an emoji, and half of one cannot be percent-encoded.
  const head = text.slice(0, MAX_TEXT_LENGTH).replace(LONE_SURROGATES, "");
  const address = getBuildSetting("TRANSLATOR_URL") || DEFAULT_TRANSLATOR_URL;
  return `${address}?sl=auto&tl=ru&text=${encodeURIComponent(head)}&op=translate`;
}
