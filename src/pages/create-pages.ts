/*
 * Builds the pages for creating a group and a board from one shared form. The kind selects the
 * texts, the ids, the state field that holds the warning and whether there is a handle field.
 * Submitting passes the typed values to onCreate; the outcome comes back through update, as a
 * warning text and as the state of the button. The focus function also empties the form, so it
 * suits entry to the page and not a return to a half-filled form.
 */
import { type Attributes, buildBlock, buildElement, type Child } from "../core/dom/build-element";
import { buildButton } from "../core/dom/button";
import { isInputMethodKey } from "../core/dom/composition";
import { buildChipsField } from "../core/dom/fields/chips-field";
import { markUnsavedForm } from "../core/dom/fields/unsaved-form";
import { focusElement, revealFocusedField } from "../core/dom/focus";
import { setDisabled, setText } from "../core/dom/reconcile";
import { buildPage } from "../core/layout/page-frame";
import type { PageHandle } from "../core/layout/page-handle";
import type { RoomDraft } from "../core/model/app-actions";
import type { AppState } from "../core/model/app-state";
import type { RoomKind } from "../core/model/chat-target";
import { canAskServer } from "../core/model/state/account/online";
import { roomInfoMax } from "../core/model/state/account/rooms";
import { CHECKING_MEMBERS } from "../features/member-chips/member-tokens";
import { buildControl, buildTextInput } from "./cards";

interface CreatePageOptions {
  onCreate: (draft: RoomDraft) => void;
  onCancel: () => void;
}

/**
 * Each warningKey is the name of an AppState field that update reads. The const assertion keeps
 * these names as literal types, without which state[warningKey] would not type-check.
 */
const FORMS = {
  group: {
    title: "Создать чат",
    warningKey: "groupCreateMessage",
    placeholders: {
      name: "Например, Команда",
      description: "Коротко о чате…",
      rules: "Например: без спама, уважение, темы…",
    },
  },
  board: {
    title: "Создать доску",
    warningKey: "boardCreateMessage",
    placeholders: {
      name: "Например, Новости",
      description: "Коротко о доске…",
      rules: "Например: только новости, без рекламы…",
    },
  },
} as const;

function buildFormCard(title: string, ...controls: Child[]): HTMLElement {
  return buildBlock("page-card", buildElement("h2", { class: "page-card-title" }, [title]), ...controls);
}

function buildFields(kind: RoomKind) {
  const { placeholders } = FORMS[kind];
  // Both text areas share the length limit, which the browser applies to typing and pasting.
  const area = (attributes: Attributes) =>
    buildElement("textarea", { class: "modal-input", maxlength: roomInfoMax, ...attributes });
  // Ids begin with the kind, as in "group-name" and "board-name", so labels still find their own
  // fields when both forms are in the document. A group gets null in place of a handle field.
  return {
    name: buildTextInput({ id: `${kind}-name`, placeholder: placeholders.name }),
    handle:
      kind === "board"
        ? buildTextInput({ id: "board-handle", placeholder: "@news", "data-ios-assistant": "off" })
        : null,
    description: area({ id: `${kind}-description`, placeholder: placeholders.description, rows: 3 }),
    rules: area({ id: `${kind}-rules`, placeholder: placeholders.rules, rows: 4 }),
    members: buildChipsField(`${kind}_create`, "ID или @handle (можно вставить список)"),
  };
}

function createRoomForm(kind: RoomKind, { onCancel, ...options }: CreatePageOptions): PageHandle {
  const { title, warningKey } = FORMS[kind];
  const { name, handle, description, rules, members } = buildFields(kind);
  // Built by hand because the label must point at the entry inside the chips field, while
  // buildControl would point it at the element that it wraps.
  const membersLabel = buildElement("label", { class: "modal-label", for: members.entry.id }, [
    "Участники (опционально)",
  ]);
  // Stays in the page while only its text changes, which is what lets a screen reader announce a
  // new warning.
  const warning = buildElement("div", { class: "page-warn notice", role: "alert" });
  const createButton = buildButton("btn btn-primary", "Создать", submit);
  // The field in use keeps the focus, or the warning could cover it.
  createButton.addEventListener("mousedown", (event) => event.preventDefault());
  const root = buildPage({ classes: "page-create", title, hint: "Enter — создать | Esc — назад" }, [
    buildFormCard("Основное", buildControl("Название", name), handle && buildControl("Хэндл (опционально)", handle)),
    buildFormCard(
      "Описание и правила",
      buildControl("Описание (опционально)", description),
      buildControl("Правила (опционально)", rules),
    ),
    buildFormCard("Участники", buildBlock("field", membersLabel, members.field)),
    warning,
    buildBlock("page-actions page-actions-pinned", createButton, buildButton("btn", "Отмена", onCancel)),
  ]);

  function submit(): void {
    // The values go out as typed, without trimming. A group has no handle field and sends an empty
    // handle, and the chosen members are not part of this draft.
    options.onCreate({
      name: name.value,
      handle: handle?.value ?? "",
      description: description.value,
      rules: rules.value,
    });
  }

  // Only one-line fields submit: Enter on "Отмена" must cancel.
  root.addEventListener("keydown", (event) => {
    // Shift+Enter is left alone, and so is the Enter that confirms a word in an input method,
    // which would otherwise send a half-typed name.
    if (event.key !== "Enter" || event.shiftKey || isInputMethodKey(event)) return;
    // In a text area Enter must go on making a new line.
    if (!(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    submit();
  });

  function update(state: AppState): void {
    const message = state[warningKey];
    // Update runs for unrelated state changes too. Without this comparison each of them would
    // scroll the page back to the focused field.
    if (warning.textContent !== message) {
      setText(warning, message);
      // The request to wait soon goes by itself, and the button must then still lie under the pointer.
      if (message !== CHECKING_MEMBERS) revealFocusedField();
    }
    // Follows the state on each update, so the button comes back by itself once the server can be
    // asked again.
    setDisabled(createButton, !canAskServer(state));
  }

  // Input events bubble, so one listener serves all the fields. Values set by script fire no such
  // event, which is why emptying the form in focus does not mark it as unsaved again.
  root.addEventListener("input", () => markUnsavedForm(root, true));

  function focus(): void {
    markUnsavedForm(root, false);
    // The members field keeps its content in three places: the hidden value, the text being
    // entered and the drawn chips. All three must be emptied together, or old members would stay
    // behind in one of them.
    for (const field of [name, handle, description, rules, members.hidden, members.entry]) if (field) field.value = "";
    members.chips.replaceChildren();
    focusElement(name, { select: true });
  }

  return { root, update, focus };
}

export const createGroupCreatePage = (options: CreatePageOptions) => createRoomForm("group", options);
export const createBoardCreatePage = (options: CreatePageOptions) => createRoomForm("board", options);
