/*
 * Turns a list plan into the elements of the sidebar's one chat list. Short lists are drawn whole;
 * long ones go through a virtual list that draws only a part of the rows. Rows and notes come from
 * caches keyed by what they show, and are updated in place on each pass. A pass first tells the
 * aim what changed, then fetches the elements, sets them as children and finally sweeps the
 * caches.
 */
import { buildElement } from "../../../core/dom/build-element";
import { createAim } from "../../../core/dom/gestures/aimed-press";
import { createElementCache, setChildren } from "../../../core/dom/reconcile";
import { createChangeDetector } from "../../../core/same-inputs";
import type { SidebarModel } from "../model/sidebar-model";
import { type ChatRow, createChatRow, type RowActions } from "./chat-row";
import type { ChatItem, ListPlan, NoteItem } from "./list-plan";
import { describeRow, targetOfItem } from "./row-view";
import { createVirtualChatlist } from "./virtual-list";

/**
 * A list of 79 rows is drawn whole, one of 80 through the window. Only the plan's rows count, not
 * its head.
 */
const VIRTUAL_CHATLIST_MIN_ROWS = 80;

/** The one list element of the sidebar. Whatever stays in it from one pass to the next keeps its element. */
export function buildChatlist(scroller: HTMLElement, actions: RowActions) {
  const element = buildElement("div", { class: "chatlist virtual-chatlist" });
  const notes = createElementCache();
  const fixedRows = createElementCache<ChatRow>();
  // Kept apart from fixedRows because the window is swept after each drawing of its own, which
  // would otherwise drop the head's rows.
  const windowedRows = createElementCache<ChatRow>();
  const virtual = createVirtualChatlist(scroller);
  const aim = createAim(element);
  const listChanged = createChangeDetector();
  const orderChanged = createChangeDetector();

  function renderSidebarRow(cache: typeof fixedRows, model: SidebarModel, item: ChatItem): HTMLElement {
    const target = targetOfItem(item);
    // The kind is part of the key, so a group and a contact with the same id get separate rows.
    const row = cache.get(`${target.kind}:${target.id}`, [], () => createChatRow(target, actions));
    return row.update(describeRow(model, item));
  }

  function drawNote({ className, text }: NoteItem): HTMLElement {
    return notes.get(text, [className], () => buildElement("div", { class: className }, [text]));
  }

  function drawWindow(model: SidebarModel, items: readonly ChatItem[]): HTMLElement[] {
    const rows = items.map((item) => renderSidebarRow(windowedRows, model, item));
    windowedRows.sweep();
    return rows;
  }

  function render(model: SidebarModel, { head, rows, emptyText }: ListPlan): HTMLElement {
    const { mobileSidebarTab, sidebarArchiveOpen } = model.state;
    const windowed = rows.length >= VIRTUAL_CHATLIST_MIN_ROWS;
    const onPage = [...head, ...(windowed ? virtual.pickDrawn(rows) : rows)];
    // Another tab, archive state or filter means another list, so it is checked first, and such a
    // pass calls forget and not remember.
    if (listChanged(mobileSidebarTab, sidebarArchiveOpen, model.sidebarQuery)) aim.forget();
    else if (orderChanged(...onPage.map((item) => (item.kind === "note" ? item.text : item.id)))) aim.remember();
    // The head is copied because a note may be pushed below, and the plan must not change.
    const items = windowed ? [...head] : [...head, ...rows];
    // Notes alone do not make a list: a plan with a heading but no chats still gets its empty
    // text. A windowed list has at least 80 rows and needs no such check.
    if (emptyText && !windowed && items.every(({ kind }) => kind === "note"))
      items.push({ kind: "note", className: "pane-section sidebar-empty", text: emptyText });

    const fixed = items.map((item) =>
      item.kind === "note" ? drawNote(item) : renderSidebarRow(fixedRows, model, item),
    );
    // Handed to the virtual list, which chooses the range. As with slice, end is not included: 10
    // and 30 give 20 rows.
    const drawRows = (start: number, end: number) => drawWindow(model, rows.slice(start, end));
    const block = windowed && virtual.render(fixed.length, rows.length, drawRows);
    setChildren(element, [...fixed, block]);
    notes.sweep();
    // Sweeping comes after all of this pass's rows were asked for; done earlier, it could drop
    // rows still needed.
    fixedRows.sweep();
    return element;
  }

  return { element, render, rewind: virtual.rewind };
}

export type Chatlist = ReturnType<typeof buildChatlist>;
