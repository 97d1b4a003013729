/*
 * Provides the frame shared by the room's lists: a title with a counter, the rows or a line for
 * the empty case, and an optional footer. Callers build the rows and pass them to `show`, which
 * may be called as often as needed.
 */
import { buildBlock, type Child } from "../../core/dom/build-element";
import { createAim } from "../../core/dom/gestures/aimed-press";
import { setChildren, setText } from "../../core/dom/reconcile";
import { buildCardTitle } from "../cards";

/** A card with a counted list. */
export function createListCard(title: string, emptyText: string, footer?: Child) {
  const count = buildBlock("profile-members-count badge badge-muted", "0");
  const list = buildBlock("members-list");
  const emptyLine = buildBlock("members-empty", emptyText);
  const aim = createAim(list);

  // `total` may exceed the number of rows when the caller shows only a part, as the media card
  // does.
  function show(rows: readonly HTMLElement[], total = rows.length): void {
    setText(count, String(total));
    // A row that is only drawn anew, as when a name comes, moves no other.
    if (rows.length !== list.childElementCount) aim.remember();
    // Comes after the comparison above, which needs the number of children from before the change.
    setChildren(list, rows.length ? rows : [emptyLine]);
  }

  const head = buildBlock("profile-members-head", buildCardTitle(title), count);
  return { root: buildBlock("profile-card", head, list, footer), show };
}

export function buildRowTexts(name: string, secondLine: string): HTMLElement {
  return buildBlock(
    "member-meta",
    buildBlock("member-name ellipsis", name),
    buildBlock("member-sub ellipsis", secondLine),
  );
}
