/*
 * Fills two bars above the message field: one quotes the message being edited, the other the
 * message being answered or forwarded. The elements are looked up once, and the returned function
 * then brings them in line with the model on each draw. It relies on the model to have settled
 * which draft applies.
 */
import { setHidden, setText } from "../../core/dom/reconcile";
import { requireElement } from "../../core/dom/require-element";
import { ellipsize } from "../../core/format/ellipsize";
import { formatSenderLabel } from "../../core/format/labels";
import type { AppState } from "../../core/model/app-state";
import type { EditingState } from "../../core/model/composer";
import type { ComposerModel } from "./composer-model";

const EDITED_TEXT_MAX = 140;

function editedText(state: AppState, { key, id }: EditingState): string {
  // `||` covers both a message that is not among those held and one whose text is blank, such as a
  // file without a caption: with id 7, either reads "#7".
  const text = state.conversations[key]?.findLast((message) => message.id === id)?.text.trim() || `#${id}`;
  return ellipsize(text, EDITED_TEXT_MAX);
}

export function isMenuOpenFor({ modal }: AppState, targetKind: "composer_send" | "composer_helper"): boolean {
  return modal?.kind === "context_menu" && modal.payload.target.kind === targetKind;
}

/** The bars above the field that name the message being edited, answered or forwarded. */
export function createComposerBanners(inputWrap: HTMLElement) {
  const editBar = requireElement(inputWrap, "#composer-edit");
  const editText = requireElement(inputWrap, "#composer-edit-text");
  const helperBar = requireElement(inputWrap, "#composer-helper");
  const helperIcon = requireElement(inputWrap, "#composer-helper-icon");
  const helperTitle = requireElement(inputWrap, "#composer-helper-title");
  const helperText = requireElement(inputWrap, "#composer-helper-text");
  const helperMenu = requireElement(inputWrap, "#composer-helper-menu");

  return function renderBanners(state: AppState, { editing, reply, forward }: ComposerModel): void {
    setHidden(editBar, !editing);
    setText(editText, editing ? editedText(state, editing) : "");

    // The model leaves at most one of the two set, and neither during an edit, so the order here
    // decides nothing.
    const draft = reply ?? forward;
    setHidden(helperBar, !draft);
    helperBar.classList.toggle("composer-helper-forward", forward !== null);
    helperMenu.classList.toggle("is-menu-open", isMenuOpenFor(state, "composer_helper"));
    // A hidden bar is emptied too: its quotation would otherwise outlast a logout.
    const title = forward ? "Переслано" : "Ответ";
    // A draft without a sender passes an empty id. If no label comes of it, the title stands
    // without a colon.
    const peer = draft && formatSenderLabel(state, draft.from ?? "");
    setText(helperIcon, forward ? "↪" : "↩");
    setText(helperTitle, peer ? `${title}: ${peer}` : title);
    setText(helperText, draft?.preview ?? "");
  };
}
