/*
 * Turns the first few release entries into DOM blocks, each with a version, a date and its changes
 * grouped by kind. The entry whose version equals the running one is marked; when none matches,
 * nothing is marked.
 */
import { BOARD_SECTION_TITLES, type ChangelogKind } from "../../chat/text/board-markup";
import { buildBlock, buildElement, classNames } from "../../core/dom/build-element";
import { CHANGELOG_ENTRIES, type ChangelogEntry } from "./changelog-entries";

const CHANGELOG_SHOWN_LIMIT = 5;
/**
 * Sets the order of the groups on the page. A kind that is absent from this list is not shown,
 * even if an entry has texts for it.
 */
const KIND_ORDER: readonly ChangelogKind[] = ["added", "improved", "fixed", "notes"];

/** Looks like a section of a board post, but its texts are never searched for links or markup. */
function buildChanges(kind: ChangelogKind, texts: readonly string[]): HTMLElement {
  const items = texts.map((text) => buildElement("li", { class: "changelog-item" }, [text]));
  const label = buildBlock(`changelog-kind kind-${kind}`, BOARD_SECTION_TITLES[kind]);
  return buildBlock("changelog-block", label, buildElement("ul", { class: "changelog-list" }, items));
}

function renderChangelogEntry(entry: ChangelogEntry, currentVersion: string): HTMLElement {
  const blocks = KIND_ORDER.map((kind) => {
    const texts = entry[kind];
    // A kind without texts yields undefined, so it gets no heading and no empty list.
    return texts && buildChanges(kind, texts);
  });
  return buildBlock(
    classNames("changelog-entry", entry.version === currentVersion && "is-current"),
    buildBlock(
      "changelog-head",
      buildBlock("changelog-ver", `v${entry.version}`),
      buildBlock("changelog-date", entry.date),
    ),
    ...blocks,
  );
}

export function renderChangelog(currentVersion: string): HTMLElement[] {
  // Cuts from the front, so it relies on the entries being sorted newest first.
  return CHANGELOG_ENTRIES.slice(0, CHANGELOG_SHOWN_LIMIT).map((entry) => renderChangelogEntry(entry, currentVersion));
}
