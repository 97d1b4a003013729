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

export const BOARD_SECTION_MARKERS: Record<ChangelogKind, string> = {
  added: "+",
  improved: "^",
  fixed: "!",
  notes: "?",
};

const CHANGELOG_KINDS: readonly ChangelogKind[] = ["added", "improved", "fixed", "notes"];
/** Markers count only after "##". */
const MARKER_LEVEL = 2;

const DIVIDER = /^\s*(—|---)$/;
const HEADING = /^\s*(#{1,6})([+^!?])?(?:\s+(.*))?$/s;
const BULLET = /^\s*[•-]\s+/;
const QUOTE_MARK = /^\s*>\s+/;

interface Heading {
  level: number;
  marker: string | undefined;
  text: string;
}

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

function findSection({ level, marker, text }: Heading): ChangelogKind | undefined {
  if (marker && level === MARKER_LEVEL) return CHANGELOG_KINDS.find((kind) => BOARD_SECTION_MARKERS[kind] === marker);
  const title = normalizeSectionTitle(text);
  return CHANGELOG_KINDS.find((kind) => BOARD_SECTION_TITLES[kind].toLowerCase() === title);
}

/** Removes the leading lines that pass the test from `lines`, and gives them back. */
function takeWhile(lines: string[], test: (line: string) => boolean): string[] {
  const end = lines.findIndex((line) => !test(line));
  return lines.splice(0, end < 0 ? lines.length : end);
}

function takeMarked(lines: string[], mark: RegExp): string[] {
  return takeWhile(lines, (line) => mark.test(line)).map((line) => line.replace(mark, ""));
}

function continuesBlock(line: string): boolean {
  return line !== "" && !DIVIDER.test(line) && !HEADING.test(line);
}

function takeHeading(heading: Heading, lines: string[]): BoardPostBlock {
  const changelogKind = findSection(heading);
  if (!changelogKind) return { kind: "heading", level: heading.level, text: heading.text };
  takeWhile(lines, (line) => line === "");
  const items = takeWhile(lines, continuesBlock).map((line) => line.replace(BULLET, "").trim());
  return { kind: "changelog", changelogKind, title: heading.text || BOARD_SECTION_TITLES[changelogKind], items };
}

/** The block that `line` opens; its further lines are removed from `rest`. */
function takeBlock(line: string, rest: string[]): BoardPostBlock {
  if (DIVIDER.test(line)) return { kind: "divider" };
  const heading = parseBoardHeadingLine(line);
  if (heading) return takeHeading(heading, rest);
  if (BULLET.test(line)) return { kind: "list", items: [line.replace(BULLET, ""), ...takeMarked(rest, BULLET)] };
  if (QUOTE_MARK.test(line)) {
    return { kind: "quote", lines: [line.replace(QUOTE_MARK, ""), ...takeMarked(rest, QUOTE_MARK)] };
  }
  const more = takeWhile(rest, (next) => continuesBlock(next) && !BULLET.test(next) && !QUOTE_MARK.test(next));
  return { kind: "paragraph", lines: [line, ...more] };
}

/** Never fails and never comes back empty: what is not markup is a paragraph. */
export function parseBoardPost(text: string): BoardPostBlock[] {
  const normalized = text.replace(/\r\n?/g, "\n");
  const lines = normalized.split("\n").map((line) => line.trimEnd());
  const blocks: BoardPostBlock[] = [];
  for (let line = lines.shift(); line !== undefined; line = lines.shift()) {
    if (line) blocks.push(takeBlock(line, lines));
  }
  return blocks.length > 0 ? blocks : [{ kind: "paragraph", lines: [normalized] }];
}
