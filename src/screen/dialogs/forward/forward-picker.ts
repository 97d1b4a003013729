/*
 * Builds the forward dialog: what is sent and how, a search field, the chosen chats and the list
 * to choose from. The checkboxes in the list hold the choice. Chips, count and send button are
 * drawn from them after each change, and `submit` reads them once more, so no second record of the
 * choice has to be kept in step. Once built, the dialog takes only its warning line from later app
 * states, and disposing of it ends the list's search listeners.
 */
import { buildBlock, buildElement, presentIf } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { focusElement } from "../../../core/dom/focus";
import { setChildren, setDisabled, setHidden, setText } from "../../../core/dom/reconcile";
import { stopEvent } from "../../../core/dom/stop-event";
import { captionFromText } from "../../../core/format/message-preview";
import type { AppActions } from "../../../core/model/app-actions";
import type { AppState } from "../../../core/model/app-state";
import type { HelperDraft } from "../../../core/model/composer";
import { getForwardDrafts } from "../../../core/model/dialogs/forward-drafts";
import type { ModalOf } from "../../../core/model/dialogs/modal-state";
import { FORWARD_SEARCH_ID } from "../../../features/member-chips/search-events";
import { buildDialog, createWarningLine } from "../dialog-frame";
import type { DialogView } from "../dialog-view";
import { createForwardList } from "./forward-list";
import { buildChosenChip, type ForwardTargetRow } from "./forward-rows";
import { installRowKeys } from "./row-keys";

function describeDrafts(drafts: readonly HelperDraft[]): string {
  if (drafts.length > 1) return `${drafts.length} сообщений`;
  // An empty preview falls through to the text, and an empty text to «Сообщение», which also
  // serves when there are no drafts.
  return (drafts[0]?.preview || drafts[0]?.text || "Сообщение").trim();
}

function buildOption(id: string, disabled = false): HTMLInputElement {
  return buildElement("input", { type: "checkbox", id, checked: true, disabled: presentIf(disabled) });
}

/** What is forwarded and how. */
function createMessageFields(drafts: readonly HelperDraft[]) {
  // One file draft with a caption among several is enough to make the caption option available.
  const hasCaption = drafts.some(({ attachment, text = "" }) => attachment?.kind === "file" && captionFromText(text));
  const hint = { placeholder: "Добавить сообщение…", "aria-label": "Добавить сообщение…", rows: 2 };
  const comment = buildElement("textarea", { class: "modal-input forward-comment", id: "forward-comment", ...hint });
  const sender = buildOption("forward-show-sender");
  // A disabled option is still ticked, so `showCaption` is reported as true when there is no
  // caption to hide.
  const caption = buildOption("forward-show-caption", !hasCaption);
  const elements = [
    buildBlock("modal-line forward-preview modal-quote ellipsis", `Переслать: ${describeDrafts(drafts)}`),
    comment,
    buildBlock(
      "forward-options",
      buildElement("label", { class: "forward-option" }, [sender, "Показывать отправителя"]),
      buildElement("label", { class: "forward-option" }, [caption, "Показывать подпись"]),
    ),
  ];
  // Reads the fields when called, so `submit` gets them as they stand at the moment of sending.
  const choices = () => ({ comment: comment.value, showSender: sender.checked, showCaption: caption.checked });
  return { elements, choices };
}

function buildSearchField(): HTMLInputElement {
  const hint = "Поиск контакта, чата или доски";
  const texts = { placeholder: hint, "aria-label": hint };
  return buildElement("input", { class: "modal-input", type: "search", id: FORWARD_SEARCH_ID, ...texts });
}

/** The chips, the count and the send button: all that tells who is chosen. */
function createChoiceSummary(onSend: () => void) {
  const chips = buildElement("div", { class: "forward-chips", id: "forward-chips" });
  const count = buildElement("div", { class: "modal-line forward-count modal-help", id: "forward-count" });
  // The caption is empty only until the first `show`, which runs before the dialog is handed out.
  const sendButton = buildButton("btn btn-primary", "", onSend);

  function show(chosen: readonly ForwardTargetRow[]): void {
    const isEmpty = chosen.length === 0;
    setChildren(chips, chosen.map(buildChosenChip));
    setHidden(chips, isEmpty);
    setText(count, isEmpty ? "Выберите получателей" : `Выбрано: ${chosen.length}`);
    setText(sendButton, isEmpty ? "Отправить" : `Отправить (${chosen.length})`);
    setDisabled(sendButton, isEmpty);
  }

  return { chips, count, sendButton, show };
}

export function renderForwardSelectModal(
  state: AppState,
  modal: ModalOf<"forward_select">,
  actions: AppActions,
): DialogView {
  const drafts = getForwardDrafts(modal);
  const subscriptions = new AbortController();
  const list = createForwardList(state, subscriptions.signal);
  const fields = createMessageFields(drafts);
  const search = buildSearchField();
  // `submit` is a function declaration further down and therefore hoisted; it uses `list` and
  // `fields` only when it runs.
  const summary = createChoiceSummary(submit);
  const warning = createWarningLine();
  const cancel = buildButton("btn btn-secondary", "Отмена", actions.onCloseModal);
  const title = drafts.length > 1 ? "Переслать сообщения" : "Переслать сообщение";
  // No `onSubmit` is given, so the frame leaves plain Enter to the comment field and the rows.
  // Sending by key takes Ctrl or Cmd, handled below.
  const root = buildDialog({ title, className: "modal-forward", onClose: actions.onCloseModal }, [
    buildBlock("modal-body", ...fields.elements, search, summary.chips, summary.count, list.element),
    warning.element,
    buildBlock("modal-actions modal-actions-compose", cancel, summary.sendButton),
  ]);

  function submit(): void {
    const targets = list.syncSelection().map(({ target: { kind, id } }) => ({ kind, id }));
    // The shortcut does not pass through the send button, so its disabled state would not stop an
    // empty choice; this check does.
    if (targets.length > 0) actions.onForwardSend(targets, fields.choices());
  }

  function syncForwardSelection(): void {
    // Has to be read before `show`, which replaces the chips and may take the focused one away.
    const chipHadFocus = summary.chips.contains(document.activeElement);
    // The place of the list before the chips change. If a new line of chips moves it from 200 to
    // 236, `scrollTop` grows by 36 and the rows stay under the finger.
    const { offsetTop } = list.element;
    summary.show(list.syncSelection());
    // The chips come and go above the list. Its rows stay in place, or a second tap would choose the next chat.
    list.element.scrollTop += list.element.offsetTop - offsetTop;
    // The pressed chip is gone, and the picker's keys work only while the focus is inside it.
    if (chipHadFocus) focusElement(root);
  }

  root.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" || event.shiftKey || !(event.ctrlKey || event.metaKey)) return;
    stopEvent(event);
    submit();
  });
  installRowKeys(root);
  search.addEventListener("input", () => list.filterForwardRows(search.value));
  // A checkbox's change event bubbles, so this one listener also serves the rows that the
  // directory search adds later.
  list.element.addEventListener("change", syncForwardSelection);
  // If a tap on a chat closed the keyboard, the list would move, and a second tap would choose someone else.
  list.element.addEventListener("mousedown", (event) => {
    // Cancelling the mousedown keeps the focus in its field, and the click that ticks the row
    // still follows.
    if (document.documentElement.classList.contains("kbd-open")) event.preventDefault();
  });
  // The first pass with an empty query takes the recent chats out of «Чаты» and hides the «Ничего
  // не найдено» line; the sync after it fills in the count and the send button.
  list.filterForwardRows("");
  syncForwardSelection();

  return { root, update: warning.update, focus: () => focusElement(search), dispose: () => subscriptions.abort() };
}
