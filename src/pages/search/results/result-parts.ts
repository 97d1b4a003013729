/*
 * Holds the building blocks that the result sections share: the row with its button, the avatar
 * and text summary, marks, notes and the card around them. The builders make new elements at each
 * call, while `createSection` keeps its heading and root and refills them. Selection is put on a
 * finished row by `markSelected`, so it can change without building the row again.
 */
import { renderAvatar } from "../../../chat/avatar";
import { buildElement, type Child } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { setAttribute, setChildren, setText } from "../../../core/dom/reconcile";
import type { ChatTarget } from "../../../core/model/chat-target";

/** A result's own button, and the item around it that may hold more. */
export interface ResultRow {
  /**
   * Goes into the list. Further buttons belong here beside the row, since a button cannot hold
   * other buttons.
   */
  item: HTMLElement;
  row: HTMLButtonElement;
}

export function buildResultRow(classes: string, content: readonly Node[], onClick: () => void): ResultRow {
  const row = buildButton(classes, "", onClick);
  // The button is made with an empty label because its content is nodes, not text.
  row.replaceChildren(...content);
  return { item: buildElement("div", { class: "result-item" }, [row]), row };
}

export function buildChatSummary({ target, title, sub }: { target: ChatTarget; title: string; sub: string }): Node[] {
  const texts: Child[] = [
    buildElement("span", { class: "row-title" }, [title]),
    sub !== "" && buildElement("span", { class: "row-sub" }, [sub]),
  ];
  return [renderAvatar(target.kind, target.id), buildElement("span", { class: "row-main" }, texts)];
}

export function buildMark(classes: string, glyph: string): HTMLElement {
  // Hidden from screen readers, which would otherwise read out the bare glyph.
  return buildElement("span", { class: classes, "aria-hidden": true }, [glyph]);
}

export function buildPresenceDot(online: boolean): HTMLElement {
  return online ? buildMark("row-dot row-dot-online", "●") : buildMark("row-dot row-dot-offline", "○");
}

export function buildNote(text: string): HTMLElement {
  return buildElement("div", { class: "result-meta" }, [text]);
}

/** Null while the row's kind is not being selected. */
export function markSelected(row: HTMLElement, selected: boolean | null): void {
  row.classList.toggle("row-sel", selected === true);
  // Three states: null passes on null, as the row is no toggle then, while an unselected row says
  // "false" and a selected one "true".
  setAttribute(row, "aria-pressed", selected === null ? null : String(selected));
}

/** A titled card of results. It is made once, so that the rows which stay are never moved. */
export function createSection(classes: string) {
  const heading = buildElement("h2", { class: "pane-section search-group__name" });
  const root = buildElement("section", { class: `search-group ${classes}` });

  return function drawSection(title: string, content: readonly (Node | false)[]): HTMLElement {
    setText(heading, title);
    // The same root comes back from each call, so two cards on a page need a `createSection` each.
    // The heading is passed again because the children are set as a whole.
    setChildren(root, [heading, ...content]);
    return root;
  };
}
