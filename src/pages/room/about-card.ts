/*
 * Shows a room's description and rules, which the owner can edit and others can only read. Each
 * text keeps a baseline, the last value known from the room, and compares the field with it to
 * tell an unsaved edit from an outdated text. The card joins the two: one button saves both, and
 * every input or state update recomputes whether there is something to save. A text must take in
 * the new view before the card asks whether it is edited.
 */
import { buildBlock, buildElement } from "../../core/dom/build-element";
import { replaceText } from "../../core/dom/fields/replace-text";
import { markUnsavedForm } from "../../core/dom/fields/unsaved-form";
import { setDisabled, setHidden, setText } from "../../core/dom/reconcile";
import { normalizeLineBreaks } from "../../core/format/input/form-text";
import type { RoomKind } from "../../core/model/chat-target";
import { roomInfoMax } from "../../core/model/state/account/rooms";
import { createChangeDetector } from "../../core/same-inputs";
import { buildCard, buildFact, buildFactValue, type Section } from "../cards";
import type { RoomPageOptions } from "./room-options";
import type { RoomButtonMaker, RoomView } from "./room-view";

const FIELDS = {
  description: { label: "Описание", rows: 4, placeholder: "Описание чата/доски", missing: "Описание не задано" },
  rules: { label: "Правила", rows: 5, placeholder: "Правила и рекомендации", missing: "Правила не заданы" },
};

/** A field for the owner, a plain text for everybody else. */
function createRoomText(kind: RoomKind, name: keyof typeof FIELDS) {
  const { label, rows, placeholder, missing } = FIELDS[name];
  const text = buildFactValue("profile-text");
  const field = buildElement("textarea", {
    id: `${kind}-${name}`,
    class: "modal-input profile-textarea",
    "aria-label": label,
    maxlength: roomInfoMax,
    rows,
    placeholder,
  });
  // Tells a switch to another room from a new state of the same one.
  const roomChanged = createChangeDetector();
  /** What the room says as far as the field knows. */
  let baseline = "";

  const typed = () => normalizeLineBreaks(field.value);
  // Both sides are normalised because a textarea turns CRLF into LF; a saved text with CRLF would
  // otherwise look edited at once.
  const isEdited = () => typed() !== normalizeLineBreaks(baseline);

  function update({ id, room, isOwner }: RoomView): void {
    // A text that has not come yet is shown as empty here, but the check for `undefined` further
    // down keeps the field read-only until both are there.
    const saved = room?.[name] ?? "";
    // The focus alone protects no field: it may have come before the text that the field is to show.
    if (roomChanged(id) || (saved !== baseline && !isEdited())) replaceText(field, saved);
    // Must follow the check above, which needs the old baseline. With baseline "A" and field "A",
    // a saved "B" replaces the field; with "A!" typed, the field stays and is from now on compared
    // with "B".
    baseline = saved;
    // Both texts are saved together, and would replace what has not come yet.
    field.readOnly = room?.description === undefined || room.rules === undefined;
    // Field and plain text are both kept current, so a change of ownership only swaps which of
    // them is hidden.
    setText(text, saved || missing);
    setHidden(text, isOwner);
    setHidden(field, !isOwner);
  }

  return { root: buildFact(label, text, field), update, typed, isEdited };
}

export function createAboutCard(
  kind: RoomKind,
  { onInfoSave }: RoomPageOptions,
  roomButton: RoomButtonMaker,
): Section<RoomView> {
  const description = createRoomText(kind, "description");
  const rules = createRoomText(kind, "rules");
  // The texts are read at the click, so what goes out is what the fields hold then, edited or not.
  const saveButton = roomButton("btn btn-primary", "Сохранить", (id) =>
    onInfoSave(kind, id, description.typed(), rules.typed()),
  );
  const saveRow = buildBlock("profile-actions", saveButton);
  const root = buildCard("Описание и правила", [description.root, rules.root, saveRow]);
  // Kept from the last update, because the input listener runs between updates and has no view to
  // ask.
  let mayEdit = false;

  function reflectEdits(): void {
    // An edit left in the fields no longer counts once the viewer is not the owner.
    const isUnsaved = mayEdit && (description.isEdited() || rules.isEdited());
    setDisabled(saveButton, !isUnsaved);
    markUnsavedForm(root, isUnsaved);
  }

  function update(view: RoomView): void {
    mayEdit = view.isOwner;
    description.update(view);
    rules.update(view);
    setHidden(saveRow, !mayEdit);
    // Comes last because it reads the baselines that the two updates above have just set.
    reflectEdits();
  }

  // Input events bubble, so one listener on the card serves both fields.
  root.addEventListener("input", reflectEdits);
  return { root, update };
}
