/*
 * Builds the elements of the forward picker: option rows with a check box, shortcut buttons, chips
 * for chosen chats and titled sections. A list row comes first and brings the check box; shortcuts
 * and chips are made from that row and hold the same input, so a click on either of them goes
 * through it. No list of the chosen chats is kept here, and `aria-selected` is only given its
 * first value.
 */
import { renderAvatar } from "../../../chat/avatar";
import { buildBlock, buildElement, type Child, classNames } from "../../../core/dom/build-element";
import type { ForwardTarget } from "./forward-targets";

/** A chat that can be chosen. Its check box alone records the choice; clicking the box changes it. */
export interface ForwardTargetRow {
  target: ForwardTarget;
  row: HTMLElement;
  input: HTMLInputElement;
}

/**
 * The arrow keys find rows by `data-forward-focus` being 1, so a row without these marks is out of
 * their reach.
 */
function rowMarks({ kind, id }: ForwardTarget) {
  return { "data-forward-focus": 1, "data-forward-kind": kind, "data-forward-id": id };
}

/**
 * An empty `sub` leaves the second line out. The check mark is in the markup whether or not the
 * chat is chosen, and screen readers skip it.
 */
function renderRowContent({ kind, id, title, sub }: ForwardTarget): Child[] {
  return [
    renderAvatar(kind, id, "forward-row-avatar"),
    buildBlock(
      "forward-row-main",
      buildBlock("forward-row-title ellipsis", title),
      sub !== "" && buildBlock("forward-row-sub ellipsis", sub),
    ),
    buildElement("span", { class: "forward-row-check icon-only", "aria-hidden": true }, ["✓"]),
  ];
}

export function buildForwardTargetRow(target: ForwardTarget, extraClass?: string): ForwardTargetRow {
  // Kept out of the tab order because the row around it takes the focus.
  const input = buildElement("input", {
    class: "forward-row-input",
    type: "checkbox",
    tabindex: -1,
    value: target.id,
    "data-forward-kind": target.kind,
    "data-forward-title": target.title,
    "data-forward-sub": target.sub || null,
  });
  const option = { role: "option", tabindex: 0, "aria-selected": false, ...rowMarks(target) };
  // Being a label, the row toggles the box inside it on a click anywhere, with no listener of its
  // own.
  const row = buildElement("label", { class: classNames("forward-row forward-row-target", extraClass), ...option }, [
    input,
    ...renderRowContent(target),
  ]);
  return { target, row, input };
}

/** A shortcut to a row of the chat list, with which it shares the check box. */
export function buildRecentRow({ target, input }: ForwardTargetRow): ForwardTargetRow {
  const attributes = { class: "forward-row forward-row-recent", type: "button", role: "option", ...rowMarks(target) };
  const row = buildElement("button", attributes, renderRowContent(target));
  // The button contains no box; the one in the list row is clicked instead, so both places stay
  // one choice.
  row.addEventListener("click", () => input.click());
  return { target, row, input };
}

export function buildChosenChip({ target: { kind, id, title }, input }: ForwardTargetRow): HTMLElement {
  const chip = buildElement("button", { class: "forward-chip chip", type: "button", title }, [
    renderAvatar(kind, id, "forward-chip-avatar"),
    buildElement("span", { class: "forward-chip-label ellipsis" }, [title]),
    buildElement("span", { class: "forward-chip-x icon-only", "aria-hidden": true }, ["×"]),
  ]);
  // For a chat that is chosen, toggling the shared box takes the choice back.
  chip.addEventListener("click", () => input.click());
  return chip;
}

/** A titled part of the list. */
export function buildSection(
  title: string,
  className: string | null,
  rows: readonly Child[],
  ids?: Record<"section" | "title" | "body", string>,
) {
  const body = buildElement("div", { class: "forward-section-body", id: ids?.body }, rows);
  const group = { role: "group", "aria-label": title };
  const section = buildElement("div", { class: classNames("forward-section", className), id: ids?.section, ...group }, [
    buildElement("div", { class: "forward-section-title pane-section", id: ids?.title }, [title]),
    body,
  ]);
  // The body is handed out as well, so that rows can be appended after the section is drawn.
  return { section, body };
}
