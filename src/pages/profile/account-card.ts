/*
 * Lets the user edit their name, handle, status and bio, with the draft itself kept in the app
 * state. Each input event sends the whole draft out through onDraftChange, and update writes the
 * state's draft back into the fields. The field being typed in is left out of that, so a state
 * change cannot overwrite it; saving or leaving the field ends the exception.
 */
import { buildBlock, buildElement, type TextField } from "../../core/dom/build-element";
import { isInputMethodKey } from "../../core/dom/composition";
import type { ProfileDraft } from "../../core/model/app-actions";
import type { AppState } from "../../core/model/app-state";
import { buildCard, buildControl, buildTextInput } from "../cards";
import type { ProfilePageOptions } from "./profile-options";

const CONTROL = "profile-field-control";

export function createAccountCard({ onDraftChange, onSave }: ProfilePageOptions) {
  const nameField = buildTextInput({ id: "profile-display-name", placeholder: "Имя" });
  const handle = buildTextInput({ id: "profile-handle", placeholder: "@name", "data-ios-assistant": "off" });
  const status = buildTextInput({ id: "profile-status", placeholder: "Например: на связи" });
  const bio = buildElement("textarea", {
    id: "profile-bio",
    class: "modal-input",
    rows: 4,
    placeholder: "Коротко о себе…",
  });
  const root = buildCard("Аккаунт", [
    buildBlock(
      "profile-field-grid",
      buildControl("Имя", nameField, CONTROL),
      buildControl("Логин (@name)", handle, CONTROL),
      buildControl("Статус", status, `${CONTROL} profile-field-status`),
    ),
    buildControl("О себе", bio, CONTROL),
  ]);
  /** Focus alone protects no field: the name field has it on entry, before the profile has arrived. */
  let typingIn: EventTarget | null = null;

  function readDraft(): ProfileDraft {
    return { displayName: nameField.value, handle: handle.value, bio: bio.value, status: status.value };
  }

  function save(): void {
    // The field in use, too, shows what the server makes of the text.
    typingIn = null;
    onSave(readDraft());
  }

  function showDraft(field: TextField, draft: string): void {
    // Equal text is not assigned again; the field being typed in keeps its own text even when the
    // draft in the state differs.
    if (field !== typingIn && field.value !== draft) field.value = draft;
  }

  function update(state: AppState): void {
    // Leaving a field has no listener of its own: the protection ends at the first update after
    // the focus has moved.
    if (typingIn !== document.activeElement) typingIn = null;
    showDraft(nameField, state.profileDraftDisplayName);
    showDraft(handle, state.profileDraftHandle);
    showDraft(status, state.profileDraftStatus);
    showDraft(bio, state.profileDraftBio);
  }

  root.addEventListener("input", ({ target }) => {
    // Set before the draft goes out, because onDraftChange may lead straight back to update, which
    // must already know which field to spare.
    typingIn = target;
    onDraftChange(readDraft());
  });
  root.addEventListener("keydown", (event) => {
    // In the bio Enter makes a new line. An Enter that belongs to an input method only confirms
    // the word being composed, so it must not save.
    if (event.key !== "Enter" || isInputMethodKey(event) || event.target === bio) return;
    event.preventDefault();
    save();
  });

  return { root, update, save, nameField };
}
