import { buildElement } from "../../core/dom/build-element";
import { sanitizeUrl } from "../../core/platform/network/urls";

export type TextPiece = string | HTMLElement;

/** The group makes `split` keep the matches: they land at the odd places. */
const LINK_OR_MENTION = /(https?:\/\/[^\s<]+|@[a-z0-9_]{3,16})/i;
const TRAILING_PUNCTUATION = ")].,!?:;";
const LINK_PROTOCOLS = ["http:", "https:"];

/** Punctuation after a link belongs to the sentence. */
function splitTrailingPunctuation(text: string): { href: string; trailing: string } {
  let end = text.length;
  while (end > 0 && TRAILING_PUNCTUATION.includes(text.charAt(end - 1))) end -= 1;
  return { href: text.slice(0, end), trailing: text.slice(end) };
}

function renderMatch(match: string): TextPiece[] {
  if (match.startsWith("@")) return [buildElement("span", { class: "msg-mention" }, [match])];
  const { href, trailing } = splitTrailingPunctuation(match);
  const address = sanitizeUrl(href, { base: location.href, allowedProtocols: LINK_PROTOCOLS });
  if (!address) return [match];
  const attributes = { class: "msg-link", href: address, target: "_blank", rel: "noopener noreferrer" };
  return [buildElement("a", attributes, [href]), trailing];
}

/** Web links and @mentions become elements; everything else stays text, whatever it looks like. */
export function renderLinkifiedText(text: string): TextPiece[] {
  if (!LINK_OR_MENTION.test(text)) return [text];
  return text
    .split(LINK_OR_MENTION)
    .flatMap((piece, index) => (index % 2 === 1 ? renderMatch(piece) : piece))
    .filter(Boolean);
}

export function joinWithBreaks(lines: readonly (readonly TextPiece[])[]): TextPiece[] {
  return lines.flatMap((pieces, index) => (index === 0 ? pieces : [buildElement("br"), ...pieces]));
}
