/*
 * Builds the translator's address for a text, with Russian as the target language.
 */
import { cutText } from "../../../../core/bounded-text";
import { getBuildSetting } from "../../../../core/platform/network/build-settings";
import { encodeAddressPart } from "../../../../core/platform/network/urls";

const DEFAULT_TRANSLATOR_URL = "https://translate.google.com/";
const MAX_TEXT_LENGTH = 1800;

export function translatorLink(text: string): string {
  // Cutting comes before encoding, so that no escape sequence is split in half.
  const head = encodeAddressPart(cutText(text, MAX_TEXT_LENGTH));
  const address = getBuildSetting("TRANSLATOR_URL") || DEFAULT_TRANSLATOR_URL;
  return `${address}?sl=auto&tl=ru&text=${head}&op=translate`;
}
