/*
 * Builds the area below the chat, from the selection bar down to the hint and the character count.
 * `iconButton` is the base of the round of icon buttons, and `composerButton` adds the class
 * shared by those in the composer row. `buildInputArea` makes the parts that need handles first,
 * then nests them in one wrapper, so that the same elements are both in the tree and in the
 * result. Nothing here listens to events.
 */
import { buildElement } from "../dom/build-element";
import { buildBoardEditor } from "./board-editor";

interface IconButton {
  classes: string;
  glyph: string;
  title: string;
  /**
   * Spoken name for assistive technology; the title serves when it is left out.
   */
  label?: string;
  action?: string;
  id?: string;
}

/**
 * `label` defaults to `title`, which works because `title` is destructured before it. The attach
 * button shows "Файл" as its tooltip and is announced as "Прикрепить файл"; the send button uses
 * "Отправить" for both.
 */
function iconButton({ classes, glyph, title, label = title, action, id }: IconButton) {
  const attributes = { type: "button", id, "data-action": action, title, "aria-label": label };
  return buildElement("button", { class: `btn btn-icon ${classes}`, ...attributes }, [glyph]);
}

/**
 * `classes` is omitted from the type, so a caller passes its class only as the first argument and
 * cannot lose "composer-action".
 */
function composerButton(className: string, button: Omit<IconButton, "classes">) {
  return iconButton({ ...button, classes: `composer-action ${className}` });
}

/**
 * `buildInputArea` returns no handle to this banner, so its id and the id of its text element are
 * what it can be found by. The polite live region lets a screen reader finish speaking before it
 * announces a change.
 */
function buildEditBanner() {
  const attributes = { id: "composer-edit", role: "status", "aria-live": "polite" };
  return buildElement("div", { class: "composer-edit icon hidden", ...attributes }, [
    buildElement("div", { class: "composer-edit-body" }, [
      buildElement("div", { class: "composer-edit-title" }, ["Редактирование"]),
      buildElement("div", { class: "composer-edit-text ellipsis", id: "composer-edit-text" }),
    ]),
    iconButton({
      classes: "composer-edit-cancel",
      action: "composer-edit-cancel",
      title: "Отменить редактирование",
      glyph: "×",
    }),
  ]);
}

function buildHelperBanner() {
  const attributes = { id: "composer-helper", role: "status", "aria-live": "polite" };
  // One string serves as class, id and action of the menu button, so changing it affects styles,
  // lookups and click handling together.
  const menu = "composer-helper-menu";
  return buildElement("div", { class: "composer-helper hidden", ...attributes }, [
    buildElement(
      "div",
      { class: "composer-helper-icon icon-only", id: "composer-helper-icon", "aria-hidden": "true" },
      ["↩"],
    ),
    buildElement("div", { class: "composer-helper-body" }, [
      buildElement("div", { class: "composer-helper-title ellipsis", id: "composer-helper-title" }, ["Ответ"]),
      buildElement("div", { class: "composer-helper-text ellipsis", id: "composer-helper-text" }),
    ]),
    buildElement("div", { class: "composer-helper-actions" }, [
      iconButton({ classes: menu, id: menu, action: menu, title: "Меню", glyph: "⋯" }),
      iconButton({
        classes: "composer-helper-cancel",
        action: "composer-helper-cancel",
        title: "Отменить",
        glyph: "×",
      }),
    ]),
  ]);
}

/**
 * `assisted` switches three attributes together: spelling, correction and capitals at the start of
 * sentences. `enterkeyhint` only changes how a virtual keyboard labels its Enter key; it sends
 * nothing by itself.
 */
function buildComposerInput(assisted: boolean) {
  return buildElement("textarea", {
    class: "input",
    rows: "1",
    placeholder: "Сообщение",
    "data-ios-assistant": "composer",
    autocomplete: "off",
    inputmode: "text",
    enterkeyhint: "send",
    spellcheck: assisted ? "true" : "false",
    autocorrect: assisted ? "on" : "off",
    autocapitalize: assisted ? "sentences" : "off",
  });
}

/**
 * Only the board editor and send buttons carry a `data-action`; the other four have to be wired
 * through their handles. The board editor button starts hidden. U+FE0E after the smiley asks for
 * its plain text form instead of a coloured emoji.
 */
function buildComposerButtons() {
  return {
    attachBtn: composerButton("composer-attach", { title: "Файл", label: "Прикрепить файл", glyph: "＋" }),
    boardEditorBtn: composerButton("composer-board-editor hidden", {
      action: "board-editor-toggle",
      title: "Редактор новости",
      glyph: "✎",
    }),
    emojiBtn: composerButton("composer-emoji", { title: "Эмодзи", label: "Открыть эмодзи", glyph: "☺\uFE0E" }),
    videoNoteBtn: composerButton("composer-video-note", {
      title: "Видео-сота",
      label: "Записать видеосообщение (сота)",
      glyph: "⬡",
    }),
    voiceBtn: composerButton("composer-voice", {
      title: "Голосовое",
      label: "Записать голосовое сообщение",
      glyph: "🎙",
    }),
    sendBtn: composerButton("composer-send", { action: "composer-send", title: "Отправить", glyph: "→" }),
  };
}

function actionGroup(className: string, buttons: HTMLElement[]) {
  return buildElement("div", { class: `composer-actions ${className}` }, buttons);
}

/** Everything under the conversation: the selection bar, the banners, the board editor and the composer. */
export function buildInputArea(iosStandalone: boolean) {
  const chatSelectionBar = buildElement("div", { class: "chat-selection-bar selection-wrapper hidden" });
  const boardEditor = buildBoardEditor();
  const input = buildComposerInput(iosStandalone);
  const buttons = buildComposerButtons();

  // The attach and media groups share the field's box with the textarea, while the send button
  // stands outside it in a group of its own.
  const inputWrap = buildElement("div", { class: "input-wrap" }, [
    chatSelectionBar,
    buildEditBanner(),
    buildHelperBanner(),
    boardEditor.boardEditorWrap,
    buildElement("div", { class: "composer-row" }, [
      buildElement("div", { class: "composer-field" }, [
        actionGroup("composer-actions-left", [buttons.attachBtn, buttons.boardEditorBtn, buttons.emojiBtn]),
        input,
        actionGroup("composer-actions-media", [buttons.videoNoteBtn, buttons.voiceBtn]),
      ]),
      actionGroup("composer-actions-right", [buttons.sendBtn]),
    ]),
    buildElement("div", { class: "composer-meta" }, [
      buildElement("span", { class: "composer-hint", "aria-hidden": "true" }, ["Shift+Enter — новая строка"]),
      buildElement("span", { class: "composer-count", "aria-hidden": "true" }, ["0/4000"]),
    ]),
  ]);

  // The two banners are not among the handles, whereas the selection bar is.
  return { inputWrap, input, chatSelectionBar, ...buttons, ...boardEditor };
}
