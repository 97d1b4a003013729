/*
 * Builds the dialog that is shown after a session has ended and offers to sign in again or with
 * another account. The dialog and its buttons are made once; an update changes the subtitle and
 * the note about the account. The buttons and Escape report through callbacks, and taking the
 * dialog away is left to their owner.
 */
import { buildElement } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { focusElement } from "../../core/dom/focus";
import { setChildren, setText } from "../../core/dom/reconcile";
import { stopEvent } from "../../core/dom/stop-event";
import { memoizeLast } from "../../core/same-inputs";
import { BRAND_NAME, renderMark } from "../frame/brand";
import { type FullScreenView, screenPart } from "./screen-parts";

interface LogoutCallbacks {
  onClose: () => void;
  onRelogin: () => void;
  onUseDifferentAccount: () => void;
}

const CONNECTION_STATUS = /нет соединения|подключение|code=|reason=/i;

/**
 * An empty status gets a general sentence, and so does connection news such as «Нет соединения:
 * code=1006»; other text passes unchanged.
 */
function getLogoutSubtitle(status: string): string {
  if (!status) return "Сессия завершена. Можно войти снова или выбрать другой аккаунт.";
  return CONNECTION_STATUS.test(status)
    ? "Сессия завершена на этом устройстве. Можно войти снова или выбрать другой аккаунт."
    : status;
}

function renderNote(rememberedId: string | null): HTMLElement {
  if (!rememberedId) return screenPart("screen-note", "Локальная сессия очищена. Можно войти под другим аккаунтом.");
  return buildElement("div", { class: "screen-note screen-account-note" }, [
    screenPart("screen-note-label", "Сохранённый ID"),
    buildElement("strong", { class: "screen-note-value" }, [rememberedId]),
  ]);
}

export function renderLogoutScreen(callbacks: LogoutCallbacks): FullScreenView {
  const root = buildElement("div", {
    class: "modal modal-screen modal-logout modal-screen-dialog",
    role: "dialog",
    "aria-modal": true,
    "aria-label": "Выход",
    tabindex: -1,
  });
  const head = [
    renderMark("screen-logo"),
    screenPart("screen-brand", BRAND_NAME),
    screenPart("screen-chip chip", "Сессия завершена"),
    screenPart("screen-title", "До встречи"),
  ];
  const subtitle = screenPart("screen-sub");
  // The same remembered ID gets back the same element, so an update does not rebuild the note.
  const note = memoizeLast(renderNote);
  const otherAccount = buildButton("btn btn-secondary", "Другой аккаунт", callbacks.onUseDifferentAccount);
  const buttons = buildElement("div", { class: "modal-actions modal-actions-compose" }, [
    otherAccount,
    buildButton("btn btn-primary", "Войти снова", callbacks.onRelogin),
  ]);

  root.addEventListener("keydown", (event) => {
    if (event.key !== "Escape") return;
    // Escape is used up here, so that a handler further up does not act on it as well.
    stopEvent(event);
    callbacks.onClose();
  });

  return {
    root,
    update({ status, authRememberedId }) {
      // Trimmed first, so a status of mere spaces counts as empty.
      setText(subtitle, getLogoutSubtitle(status.trim()));
      setChildren(root, [...head, subtitle, note(authRememberedId), buttons]);
    },
    focus: () => focusElement(otherAccount),
  };
}
