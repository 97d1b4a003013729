/*
 * Serves chip fields through listeners on a single host, so a redrawn field needs no new ones.
 * Each event is matched to the member whose field contains the target, and the handler receives
 * member, field and target together. Typing, pasting and word-ending keys pass the entry on to the
 * member, while clicks and keys on a chip act on its token.
 */
import type { ChipsField } from "../../../core/dom/chips-field";
import { focusElement } from "../../../core/dom/focus";
import { stopEvent } from "../../../core/dom/stop-event";
import type { MemberField } from "./member-field";

/** Where an event happened: the open field, its elements, and the element that was hit. */
interface Hit {
  member: MemberField;
  field: ChipsField;
  target: Element;
}

function tokenAt(target: Element, selector: string): string | undefined {
  return target.closest<HTMLElement>(selector)?.dataset.token;
}

function handleEntryKey(event: KeyboardEvent, { member, field }: Hit): void {
  const text = field.entry.value;
  // Shift with Enter doesn't end a word.
  const endsWord = event.key === "," || event.key === " " || (event.key === "Enter" && !event.shiftKey);
  const lastToken = member.tokens().at(-1);
  // On a blank entry the key isn't stopped, so Enter can still reach the form.
  if (endsWord && text.trim()) {
    stopEvent(event);
    member.consumeEntry(true);
  } else if (event.key === "Backspace" && text === "" && lastToken) {
    // Backspace in an empty entry passes the last token to `edit`, not to `remove`. An entry
    // holding just a space isn't empty, so there the key deletes the space.
    stopEvent(event);
    member.edit(field, lastToken);
  }
}

function handleKey(event: KeyboardEvent, hit: Hit): void {
  // While an input method is composing, Enter and Space belong to it and must not end the word.
  if (event.isComposing) return;
  const token = tokenAt(hit.target, ".chip");
  if (hit.target === hit.field.entry) handleEntryKey(event, hit);
  else if (token && (event.key === "Enter" || event.key === " ")) {
    stopEvent(event);
    hit.member.edit(hit.field, token);
  }
}

function handleClick(event: MouseEvent, { member, field, target }: Hit): void {
  // The remove button lies within the chip, so it has to be tested first; otherwise a click on it
  // would start an edit.
  const token = tokenAt(target, ".chip");
  if (token) event.preventDefault();
  if (!token) focusElement(field.entry);
  else if (target.closest(".chip-remove")) member.remove(field, token);
  else member.edit(field, token);
}

/** Serves the fields wherever under `host` they are drawn. */
export function listenToMemberFields(host: HTMLElement, members: readonly MemberField[]): void {
  function inField<Sent extends Event>(handle: (event: Sent, hit: Hit) => void) {
    return (event: Sent) => {
      const { target } = event;
      if (!(target instanceof Element) || !target.closest(".chips-field")) return;
      for (const member of members) {
        // Looked up at each event, since the field may have been redrawn or be absent; a member
        // without one is skipped.
        const field = member.find();
        if (field?.field.contains(target)) handle(event, { member, field, target });
      }
    };
  }

  const onInput = inField((_, { member }) => member.consumeEntry(false));
  // The pasted text reaches the entry only after the event.
  const onPaste = inField((_, { member }) => setTimeout(() => member.consumeEntry(true), 0));
  host.addEventListener("input", onInput);
  host.addEventListener("paste", onPaste);
  // Ahead of the form's own Enter, which would submit a half-typed list.
  host.addEventListener("keydown", inField(handleKey), { capture: true });
  host.addEventListener("click", inField(handleClick));
}
