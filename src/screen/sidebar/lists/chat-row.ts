/*
 * Builds one chat's row and keeps it up to date in place. update takes a fresh view, may hold back
 * a rise in the unread count, and passes the result to draw, which writes to the page only if a
 * field differs from what was drawn last. The delayed counter calls draw with the latest view, so
 * a count that was held back still appears if nothing corrects it in time.
 */
import { paintAvatar } from "../../../chat/avatar";
import { createDebouncer } from "../../../core/async/debounce";
import { buildElement, classNames } from "../../../core/dom/build-element";
import { clearRowClickSuppression, isRowClickSuppressed } from "../../../core/dom/gestures/row-click";
import { setAttribute, setChildren, setText } from "../../../core/dom/reconcile";
import { stopEvent } from "../../../core/dom/stop-event";
import type { AppActions } from "../../../core/model/app-actions";
import type { ChatTarget } from "../../../core/model/chat-target";
import { hasSameFields } from "../../../core/records";
import { createChangeDetector } from "../../../core/same-inputs";
import { getStoredAvatar } from "../../../persistence/avatars/avatar-store";
import { buildRowTail } from "./row-badges";
import type { RowView } from "./row-view";

/** A message in the open chat counts as unread until the server has our receipt. Shown sooner, the count would flash. */
const READ_RECEIPT_TRIP_MS = 400;

export type RowActions = Pick<AppActions, "onSelectTarget" | "onOpenUser">;

function rowClasses({ rowClass, selected, muted, menuOpen }: RowView): string {
  return classNames("row", rowClass, selected && "row-sel", muted && "row-muted-chat", menuOpen && "row-menu-open");
}

/**
 * A chat's row, changed in place for as long as it is in the list. Leaving the composer commits a draft
 * between the press and the release of a click, and a row that was rebuilt then would lose that click.
 */
export function createChatRow(target: ChatTarget, actions: RowActions) {
  const { kind, id } = target;
  const element = buildElement("button", { type: "button", "data-ctx-kind": kind, "data-ctx-id": id });
  const avatar = buildElement("span", { class: "avatar", "aria-hidden": true });
  const title = buildElement("span");
  const sub = buildElement("span");
  const main = buildElement("span", { class: "row-main" });
  const imageChanged = createChangeDetector();
  const badgesChanged = createChangeDetector();
  const lateCounter = createDebouncer(() => latest && draw(latest), READ_RECEIPT_TRIP_MS);
  let tail: HTMLElement | null = null;
  // latest is the newest view as it came; drawn is the one on the page, whose unread count may be
  // lower.
  let latest: RowView | undefined;
  let drawn: RowView | undefined;

  element.addEventListener("click", (event) => {
    // A suppressed click is swallowed once: the mark is cleared here, so the next click works as
    // usual.
    if (isRowClickSuppressed(element)) {
      clearRowClickSuppression(element);
      stopEvent(event);
    } else if (kind === "dm" && event.target === avatar) {
      stopEvent(event);
      actions.onOpenUser(id);
    } else if (!event.ctrlKey && event.button === 0) {
      actions.onSelectTarget(target);
    }
  });

  function update(view: RowView): HTMLElement {
    // Checked on each update and apart from the view, since the stored picture can change while
    // the view's fields stay the same.
    if (imageChanged(getStoredAvatar(kind, id))) paintAvatar(avatar, kind, id);
    latest = view;
    // A new row has drawn nothing, and no count exceeds infinity, so its first count is shown
    // without delay.
    const shownUnread = drawn?.unread ?? Number.POSITIVE_INFINITY;
    // Say the open chat shows 0 and a view comes with 1. The row is drawn with 0 and the timer
    // set; a view with 0 within 400 ms cancels it, and otherwise the 1 is drawn.
    const mayBeReadAlready = view.selected && view.unread > shownUnread;
    if (mayBeReadAlready) lateCounter.scheduleOnce();
    else lateCounter.cancel();
    draw(mayBeReadAlready ? { ...view, unread: shownUnread } : view);
    return element;
  }

  function draw(view: RowView): void {
    // Views are compared by their fields, so a new object with equal values costs no work on the
    // page.
    if (drawn && hasSameFields(drawn, view)) return;
    drawn = view;
    // What is left in badges goes to the tail, so a field added to RowView lands there unless it
    // is named here.
    const { title: name, titleClass, sub: secondLine, selected, online, ...badges } = view;
    setAttribute(element, "class", rowClasses(view));
    setAttribute(element, "aria-current", selected ? "true" : null);
    // A null leaves the attribute alone: it means that there is no presence to tell, which differs
    // from offline.
    if (online !== null) setAttribute(element, "data-online", online ? "1" : "0");
    setAttribute(title, "class", `row-title ${titleClass}`);
    setText(title, name);
    setAttribute(sub, "class", classNames("row-sub", view.hasDraft && "row-sub-draft"));
    setText(sub, secondLine ?? "");
    // A null second line takes its element out of the row, while an empty one keeps it in place.
    setChildren(main, [title, secondLine !== null && sub]);
    // The tail is replaced, not updated, so it is rebuilt only when one of its values changes.
    if (badgesChanged(...Object.values(badges))) tail = buildRowTail(badges);
    setChildren(element, [avatar, main, tail]);
  }

  return { update };
}

export type ChatRow = ReturnType<typeof createChatRow>;
