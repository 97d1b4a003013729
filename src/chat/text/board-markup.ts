/*
 * Parses the text of a board post into blocks. The lines form one queue: parseBoardPost takes the
 * next line off its front, and takeBlock removes those that continue the same block, so the loop
 * resumes at the first line that does not belong to it. A heading that names a changelog section
 * also takes the lines after it as items, while a plain heading stands alone.
 */
import { splitLines } from "../../core/format/split-lines";

export type ChangelogKind = "added" | "improved" | "fixed" | "notes";

export type BoardPostBlock =
  | { kind: "paragraph"; lines: string[] }
  | { kind: "divider" }
  | { kind: "heading"; level: number; text: string }
  | { kind: "list"; items: string[] }
  | { kind: "quote"; lines: string[] }
  | { kind: "changelog"; changelogKind: ChangelogKind; title: string; items: string[] };

export const BOARD_SECTION_TITLES: Record<ChangelogKind, string> = {
  added: "Добавлено",
  improved: "Улучшено",
  fixed: "Исправлено",
  notes: "Примечания",
};

const BOARD_SECTION_MARKERS: Record<ChangelogKind, string> = {
  added: "+",
  improved: "^",
  fixed: "!",
  notes: "?",
};

const CHANGELOG_KINDS: readonly ChangelogKind[] = ["added", "improved", "fixed", "notes"];
/** Markers count only after "##". */
const MARKER_LEVEL = 2;

const DIVIDER = /^\s*(—|---)$/;
/**
 * The marker must follow the hashes directly: "##+ Search" has marker "+" and text "Search", while
 * "## + Search" has no marker. Text needs a space before it, so "#tag" is no heading.
 */
const HEADING = /^\s*(#{1,6})([+^!?])?(?:\s+(.*))?$/s;
/**
 * The space after the mark is required, so "-5" is not a list item.
 */
const BULLET = /^\s*[•-]\s+/;
const QUOTE_MARK = /^\s*>\s+/;

const isBoardDividerLine = (line: string) => DIVIDER.test(line);
const isBoardHeadingLine = (line: string) => HEADING.test(line);
const isBoardListLine = (line: string) => BULLET.test(line);
const isBoardQuoteLine = (line: string) => QUOTE_MARK.test(line);
const boardListLineText = (line: string) => line.replace(BULLET, "");
const boardQuoteLineText = (line: string) => line.replace(QUOTE_MARK, "");

interface Heading {
  level: number;
  marker: string | undefined;
  text: string;
}

/**
 * Bare hashes such as "##" give null and open a paragraph, although they match HEADING and so end
 * the block before them.
 */
function parseBoardHeadingLine(line: string): Heading | null {
  const [, hashes, marker, text = ""] = HEADING.exec(line) ?? [];
  return hashes && (marker || text) ? { level: hashes.length, marker, text } : null;
}

function normalizeSectionTitle(text: string): string {
  return text
    .replace(/[:：]$/, "")
    .trim()
    .toLowerCase();
}

/**
 * "##! Bugs" is a "fixed" section by its marker. At other levels the marker is ignored and the
 * title decides, at any depth: "# Исправлено:" is "fixed" too, after its colon and case are
 * dropped.
 */
function findSection({ level, marker, text }: Heading): ChangelogKind | undefined {
  if (marker && level === MARKER_LEVEL) return CHANGELOG_KINDS.find((kind) => BOARD_SECTION_MARKERS[kind] === marker);
  const title = normalizeSectionTitle(text);
  return CHANGELOG_KINDS.find((kind) => BOARD_SECTION_TITLES[kind].toLowerCase() === title);
}

/** Removes the leading lines that pass the test from `lines`, and gives them back. */
function takeWhile(lines: string[], test: (line: string) => boolean): string[] {
  // -1 means that no line fails the test, and then all of them are taken.
  const end = lines.findIndex((line) => !test(line));
  return lines.splice(0, end < 0 ? lines.length : end);
}

function continuesBlock(line: string): boolean {
  return line !== "" && !isBoardDividerLine(line) && !isBoardHeadingLine(line);
}

/**
 * Stricter than continuesBlock, which lets list and quote lines through as changelog items.
 */
function continuesParagraph(line: string): boolean {
  return continuesBlock(line) && !isBoardListLine(line) && !isBoardQuoteLine(line);
}

function takeHeading(heading: Heading, lines: string[]): BoardPostBlock {
  const changelogKind = findSection(heading);
  if (!changelogKind) return { kind: "heading", level: heading.level, text: heading.text };
  // Blank lines between the heading and its items are skipped; after the first item a blank line
  // ends the section.
  takeWhile(lines, (line) => line === "");
  const items = takeWhile(lines, continuesBlock).map((line) => boardListLineText(line).trim());
  return { kind: "changelog", changelogKind, title: heading.text || BOARD_SECTION_TITLES[changelogKind], items };
}

/** The block that `line` opens; its further lines are removed from `rest`. */
function takeBlock(line: string, rest: string[]): BoardPostBlock {
  // Takes lines from `rest` only when called, so each branch below consumes just its own kind.
  const runOf = (test: (next: string) => boolean) => [line, ...takeWhile(rest, test)];
  if (isBoardDividerLine(line)) return { kind: "divider" };
  const heading = parseBoardHeadingLine(line);
  if (heading) return takeHeading(heading, rest);
  if (isBoardListLine(line)) return { kind: "list", items: runOf(isBoardListLine).map(boardListLineText) };
  if (isBoardQuoteLine(line)) return { kind: "quote", lines: runOf(isBoardQuoteLine).map(boardQuoteLineText) };
  return { kind: "paragraph", lines: runOf(continuesParagraph) };
}

/** Never fails and never comes back empty: what is not markup is a paragraph. */
export function parseBoardPost(text: string): BoardPostBlock[] {
  const lines = splitLines(text).map((line) => line.trimEnd());
  const blocks: BoardPostBlock[] = [];
  // Compared with undefined because a blank line is an empty string and must not end the loop.
  for (let line = lines.shift(); line !== undefined; line = lines.shift()) {
    if (line) blocks.push(takeBlock(line, lines));
  }
  return blocks.length > 0 ? blocks : [{ kind: "paragraph", lines: [text] }];
}
