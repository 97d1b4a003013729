/*
 * Renders a board post by parsing its text and turning each block into one element, in the same
 * order. Text is linkified throughout, except for the titles of changelog sections, which are
 * inserted as they are.
 */
import { buildElement, classNames } from "../../core/dom/build-element";
import { type BoardPostBlock, type ChangelogKind, parseBoardPost } from "./board-markup";
import { joinWithBreaks, renderLinkifiedText } from "./linkified-text";

function renderBoardParagraph(lines: readonly string[]): HTMLElement {
  // A post of nothing but whitespace arrives as one paragraph with that text, and ends up as an
  // empty element here.
  const filled = lines.filter((line) => line.trim());
  return buildElement("div", { class: "board-p" }, joinWithBreaks(filled.map(renderLinkifiedText)));
}

/**
 * Shared by plain lists and changelog sections, which differ only in their classes.
 */
function renderBoardList(items: readonly string[], listClass: string, itemClass: string): HTMLElement {
  const rows = items.map((item) => buildElement("li", { class: itemClass }, renderLinkifiedText(item)));
  return buildElement("ul", { class: listClass }, rows);
}

function renderBoardQuote(lines: readonly string[]): HTMLElement {
  const rows = lines.map((line, index) => {
    // Lines after the first are marked as continuations, so of three lines the second and third
    // get the extra class.
    const className = classNames("board-quote-line", index > 0 && "board-quote-line-cont");
    return buildElement("div", { class: className }, renderLinkifiedText(line));
  });
  return buildElement("blockquote", { class: "board-quote" }, rows);
}

/**
 * The level shows only in the class, from 1 to 6: "## News" becomes a div with "board-h2".
 */
function renderBoardHeading(level: number, text: string): HTMLElement {
  return buildElement("div", { class: `board-h board-h${level}` }, renderLinkifiedText(text));
}

/**
 * A section without items still shows its title, above an empty list.
 */
function renderChangelogBlock(kind: ChangelogKind, title: string, items: readonly string[]): HTMLElement {
  return buildElement("div", { class: "changelog-block board-changelog-block" }, [
    buildElement("div", { class: `changelog-kind kind-${kind}` }, [title]),
    renderBoardList(items, "changelog-list", "changelog-item"),
  ]);
}

function renderBlock(block: BoardPostBlock): HTMLElement {
  // Covers each kind of BoardPostBlock; a kind added to the parser needs a case here as well.
  switch (block.kind) {
    case "divider":
      return buildElement("hr", { class: "board-hr", "aria-hidden": true });
    case "paragraph":
      return renderBoardParagraph(block.lines);
    case "heading":
      return renderBoardHeading(block.level, block.text);
    case "list":
      return renderBoardList(block.items, "board-list", "board-li");
    case "quote":
      return renderBoardQuote(block.lines);
    case "changelog":
      return renderChangelogBlock(block.changelogKind, block.title, block.items);
  }
}

export function renderBoardPost(text: string): HTMLElement {
  return buildElement("div", { class: "board-post" }, parseBoardPost(text).map(renderBlock));
}
