/*
 * Draws the message composer for the open chat. Each draw derives one model from the state, the
 * chat and the text now in the field, and everything else follows from that model: the classes on
 * the wrapper, the buttons, the banners, the scheduling part, the counter, the hint and the
 * placeholder. Since the text is read from the field during a draw, a change to it shows up here
 * only with the next one.
 */
import { setAttribute, setDisabled, setHidden, setText } from "../../core/dom/reconcile";
import { requireElement } from "../../core/dom/require-element";
import type { AppLayout } from "../../core/layout/app-layout";
import type { AppState } from "../../core/model/app-state";
import type { ChatTarget } from "../../core/model/chat-target";
import { appMsgMaxLen } from "../../core/model/message";
import type { DrawnState } from "../../core/model/state/account/online";
import { createBoardScheduleView } from "./board-schedule-view";
import { createComposerBanners, isMenuOpenFor } from "./composer-banners";
import { type ComposerModel, resolveComposerModel } from "./composer-model";

function placeholderOf({ disabledReason, editing, boardEditorOpen }: ComposerModel): string {
  // The reason comes first, as it explains why the field is disabled, even when a message was
  // being edited.
  if (disabledReason) return disabledReason;
  if (editing) return "Изменить сообщение";
  return boardEditorOpen ? "Текст объявления…" : "Сообщение";
}

function hintOf({ editing, boardEditorOpen }: ComposerModel, mobileUi: boolean): string {
  if (editing) return "Enter — сохранить, Shift+Enter — новая строка";
  if (!boardEditorOpen) return "Shift+Enter — новая строка";
  return mobileUi ? "«Опубликовать» — в редакторе" : "Ctrl+Enter — опубликовать";
}

/** Brings the composer's static controls in line with the open chat. It never writes the field's text. */
export function createComposerView(layout: AppLayout) {
  const { input, inputWrap } = layout;
  const counter = requireElement(inputWrap, ".composer-count");
  const hint = requireElement(inputWrap, ".composer-hint");
  const renderBanners = createComposerBanners(inputWrap);
  const renderBoardSchedule = createBoardScheduleView(layout);

  function renderModeClasses(model: ComposerModel): void {
    const classes = {
      hidden: !model.target,
      "input-wrap-no-composer": !model.target,
      "composer-too-long": model.tooLong,
      "composer-near-limit": model.nearLimit,
      "composer-editing": model.editing !== null,
      "is-selecting": model.selecting,
      "board-editor-open": model.boardEditorOpen,
    };
    // The second argument sets each class on or off outright, so none is left over from the chat
    // shown before.
    for (const [name, on] of Object.entries(classes)) inputWrap.classList.toggle(name, on);
  }

  function renderButtons(state: AppState, model: ComposerModel): void {
    // An open board editor hands sending over to its publish button. The same sendable text thus
    // enables one of the two buttons, never both.
    const canSend = model.sendable && !model.boardEditorOpen;
    setDisabled(layout.sendBtn, !canSend);
    layout.sendBtn.classList.toggle("btn-active", canSend);
    layout.sendBtn.classList.toggle("is-menu-open", isMenuOpenFor(state, "composer_send"));
    // An edit rules out attaching files but not emoji, which go into the text.
    setDisabled(layout.attachBtn, !model.canWrite || model.editing !== null);
    setDisabled(layout.emojiBtn, !model.canWrite);

    setHidden(layout.boardEditorBtn, !model.boardEditorAvailable);
    setDisabled(layout.boardEditorBtn, !model.boardEditorAvailable);
    layout.boardEditorBtn.classList.toggle("btn-active", model.boardEditorOpen);
    setHidden(layout.boardEditorWrap, !model.boardEditorOpen);
    setDisabled(layout.boardPublishBtn, !(model.boardEditorOpen && model.sendable));
  }

  return function renderComposer(state: DrawnState, target: ChatTarget | null, mobileUi: boolean): void {
    const model = resolveComposerModel(state, target, input.value);
    renderModeClasses(model);
    renderButtons(state, model);
    renderBanners(state, model);
    renderBoardSchedule(state, model);
    // The length leaves out whitespace at the end: "да" followed by three spaces counts as 2.
    setText(counter, `${model.length}/${appMsgMaxLen}`);
    setText(hint, hintOf(model, mobileUi));
    setAttribute(input, "placeholder", placeholderOf(model));
    // Labels the Enter key of an on-screen keyboard. In the board editor Enter does not publish,
    // so the key must not promise to send.
    setAttribute(input, "enterkeyhint", model.boardEditorOpen ? "enter" : "send");
    // While messages are being selected, a focused field would keep the on-screen keyboard up over
    // the chat.
    if (model.selecting && document.activeElement === input) input.blur();
    setDisabled(input, !model.canWrite);
  };
}
