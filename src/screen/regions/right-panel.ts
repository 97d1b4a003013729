/*
 * Draws the column beside the chat that holds the page of a contact, group or board. One shell
 * with a title, a close button and a body is built up front and put in or taken out as the target
 * comes and goes. Inside the body, a slot for the target's kind loads the page and shows it.
 */
import { buildElement } from "../../core/dom/build-element";
import { setAttribute, setChildren, setHidden, setText } from "../../core/dom/reconcile";
import type { AppActions } from "../../core/model/app-actions";
import type { ChatKind, ChatTarget } from "../../core/model/chat-target";
import type { DrawnState } from "../../core/model/state/account/online";
import { targetKindLabel, withRightPanelTarget } from "../../core/model/state/right-panel";
import { createChangeDetector } from "../../core/same-inputs";
import { createPageSlot, type PageSlot, type SlotPlaceholder } from "./page-slot";

const PLACEHOLDER: SlotPlaceholder = {
  shellClass: "right-col-loading-shell",
  textClass: "right-col-loading-text",
  loading: "Загрузка панели…",
  failed: "Не удалось загрузить панель",
};

interface RightPanelOptions {
  rightCol: HTMLElement;
  actions: AppActions;
  redraw: () => void;
}

interface RightPanelShell {
  shell: HTMLElement;
  title: HTMLElement;
  body: HTMLElement;
}

function getRightPanelShell(onClose: () => void): RightPanelShell {
  const title = buildElement("div", { class: "right-col-title" });
  const body = buildElement("div", { class: "right-col-body" });
  const closeButton = buildElement(
    "button",
    {
      class: "btn btn-icon right-col-close",
      type: "button",
      "aria-label": "Закрыть панель",
      "data-action": "right-col-close",
    },
    ["×"],
  );
  // Wrapped, so that the click event does not reach `onClose` as an argument.
  closeButton.addEventListener("click", () => onClose());
  const head = buildElement("div", { class: "right-col-head" }, [title, closeButton]);
  return { shell: buildElement("div", { class: "right-col-shell" }, [head, body]), title, body };
}

/** A contact's, group's or board's page beside the open chat. */
export function createRightPanel({ rightCol, actions, redraw }: RightPanelOptions) {
  const { shell, title, body } = getRightPanelShell(actions.onCloseRightPanel);
  function createSlot(kind: ChatKind): PageSlot {
    const loadPage = async () => (await import("./page-loaders")).loadPanelPage(kind, actions);
    // The panel must not take the focus from the composer.
    return createPageSlot({ loadPage, placeholder: PLACEHOLDER, takesFocus: false, redraw });
  }
  // Kept by kind and not by id: going from one contact to another reuses the same page object,
  // which learns of the new contact through its update.
  const slots: Partial<Record<ChatKind, PageSlot>> = {};
  const showsAnother = createChangeDetector();

  return function renderRightPanel(state: DrawnState, target: ChatTarget | null): void {
    // Asked before the early return, so that a closed panel is noted too. Going from group 7 to
    // nothing and back to group 7 thus counts as opening it again, and a load that failed gets
    // another try.
    const opened = showsAnother(target?.kind, target?.id);
    document.body.classList.toggle("has-right-col", target !== null);
    setHidden(rightCol, !target);
    setAttribute(rightCol, "aria-hidden", String(!target));
    // Without a target the column is emptied, but the shell and the slots live on for the next
    // opening.
    setChildren(rightCol, [target && shell]);
    if (!target) return;
    setText(title, targetKindLabel(target));
    slots[target.kind] ??= createSlot(target.kind);
    // All kinds share one body; the slot that is shown replaces whatever another had put there.
    slots[target.kind]?.show(body, withRightPanelTarget(state, target), opened);
  };
}
