import { buildElement } from "../../core/dom/build-element";
import { splitLines } from "../../core/format/split-lines";
import { sanitizeUrl } from "../../core/platform/network/urls";

export type TextPiece = string | HTMLElement;

/**
 * The group makes `split` keep the matches: they land at the odd places. A link ends at a quotation mark, and at the
 * invisible characters that turn the reading direction and could show one host as another.
 */
const LINK_OR_MENTION = /(https?:\/\/[^\s<"«»“”„\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]+|@[a-z0-9_]{3,16})/i;
/** With the invisible characters that web pages put where an address may wrap, and that are copied along. */
const TRAILING_PUNCTUATION = ")]>.,…!?:;'’\u200b\u2060";
const BRACKETS = [
  ["(", ")"],
  ["[", "]"],
] as const;
/**
 * A host of digits, Latin letters, also with accents, and Cyrillic ones. Among the signs of other scripts are some that
 * pass for a slash or a question mark: what stands before them would be taken for the host that the link leads to.
 */
const PLAIN_HOST = /^https?:[/\\]+(?:\[[\da-f:.]+\]|[-.%\wÀ-ÖØ-öø-ƿǍ-ɀəḀ-ỿЀ-ҁҊ-ԯ]+)(?::\d*)?(?:[/\\?#]|$)/i;
/** Blanks that are no white space. What stands behind them would be taken for another address. */
const FALSE_BLANK = /[\u115f\u1160\u2800\u3164\uffa0\u{1d159}]/u;
const LINK_PROTOCOLS = ["http:", "https:"];

const countOf = (text: string, char: string) => text.split(char).length - 1;

/** Punctuation after a link belongs to the sentence, but for a closing bracket that the link also opens. */
function splitTrailingPunctuation(text: string): { href: string; trailing: string } {
  const unopened = new Map<string, number>(
    BRACKETS.map(([opening, closing]) => [closing, countOf(text, closing) - countOf(text, opening)]),
  );
  let end = text.length;
  for (let last = text.slice(-1); TRAILING_PUNCTUATION.includes(last); last = text.charAt(end - 1)) {
    const surplus = unopened.get(last) ?? Number.POSITIVE_INFINITY;
    if (surplus <= 0) break;
    unopened.set(last, surplus - 1);
    end--;
  }
  return { href: text.slice(0, end), trailing: text.slice(end) };
}

function renderMatch(match: string): TextPiece[] {
  if (match.startsWith("@")) return [buildElement("span", { class: "msg-mention" }, [match])];
  const { href, trailing } = splitTrailingPunctuation(match);
  const address = sanitizeUrl(href, { base: location.href, allowedProtocols: LINK_PROTOCOLS });
  // An accent can come as a sign of its own, which the browser joins to its letter.
  if (!address || !PLAIN_HOST.test(href.normalize()) || FALSE_BLANK.test(href)) return [match];
  // With a direction of its own, the address reads from left to right whatever the text around it says.
  const attributes = { class: "msg-link", href: address, dir: "ltr", target: "_blank", rel: "noopener noreferrer" };
  return [buildElement("a", attributes, [href]), trailing];
}

/** Web links and @mentions become elements; everything else stays text, whatever it looks like. */
export function renderLinkifiedText(text: string): TextPiece[] {
  const drawn = splitLines(text).join("\n");
  if (!LINK_OR_MENTION.test(drawn)) return [drawn];
  return drawn
    .split(LINK_OR_MENTION)
    .flatMap((piece, index) => (index % 2 === 1 ? renderMatch(piece) : piece))
    .filter(Boolean);
}

export function joinWithBreaks(lines: readonly (readonly TextPiece[])[]): TextPiece[] {
  return lines.flatMap((pieces, index) => (index === 0 ? pieces : [buildElement("br"), ...pieces]));
}
