import { splitMemberTokens } from "../../format/input/form-text";
import { buildElement } from "../build-element";

/** The forms in which members are entered as chips: one dialog and the two creation pages. */
export type MemberScope = "members_add" | "group_create" | "board_create";

const FIELD_IDS: Record<MemberScope, readonly [field: string, chips: string, entry: string, hidden: string]> = {
  members_add: ["members-add-field", "members-add-chips", "members-add-entry", "members-add-input"],
  group_create: ["group-members-field", "group-members-chips", "group-members-entry", "group-members"],
  board_create: ["board-members-field", "board-members-chips", "board-members-entry", "board-members"],
};

export interface ChipsField {
  field: HTMLElement;
  chips: HTMLElement;
  entry: HTMLInputElement;
  /** The record of the committed tokens, from which the chips are drawn. */
  hidden: HTMLInputElement;
}

/** An empty field. The member chips feature finds it by its ids and brings it to life. */
export function buildChipsField(scope: MemberScope, placeholder: string): ChipsField {
  const [fieldId, chipsId, entryId, hiddenId] = FIELD_IDS[scope];
  const label = { "aria-label": "Участники" };
  const chips = buildElement("div", { class: "chips", id: chipsId });
  const entry = buildElement("input", {
    class: "chips-entry",
    id: entryId,
    type: "text",
    placeholder,
    "data-ios-assistant": "off",
    ...label,
  });
  const hidden = buildElement("input", { type: "hidden", id: hiddenId, value: "" });
  const field = buildElement("div", { class: "chips-field", id: fieldId, role: "group", ...label }, [
    chips,
    entry,
    hidden,
  ]);
  return { field, chips, entry, hidden };
}

/** The scope's field, or null while it is not on the page. */
export function findChipsField(scope: MemberScope): ChipsField | null {
  const [field, chips, entry, hidden] = FIELD_IDS[scope].map((id) => document.getElementById(id));
  if (!field || !chips || !(entry instanceof HTMLInputElement) || !(hidden instanceof HTMLInputElement)) return null;
  return { field, chips, entry, hidden };
}

/** The committed tokens, each once, in the order of their first entry. */
export function readMembersInputTokens(scope: MemberScope): string[] {
  return [...new Set(splitMemberTokens(findChipsField(scope)?.hidden.value ?? ""))];
}

export function writeMembersInputTokens({ hidden }: ChipsField, tokens: readonly string[]): void {
  const value = [...new Set(tokens)].join(" ");
  if (hidden.value !== value) hidden.value = value;
}
