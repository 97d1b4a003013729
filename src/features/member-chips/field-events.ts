import { isInputMethodKey, listenToComposedText } from "../../core/dom/composition";
import type { ChipsField } from "../../core/dom/fields/chips-field";
import { focusElement } from "../../core/dom/focus";
import { stopEvent } from "../../core/dom/stop-event";
import type { MemberField } from "./member-field";

/** Where an event happened: the open field, its elements, and the element that was hit. */
interface Hit {
  member: MemberField;
  field: ChipsField;
  target: Element;
}

function chipTokenAt(target: Element): string | undefined {
  return target.closest<HTMLElement>(".chip")?.dataset.token;
}

function activateChip(token: string, { member, field, target }: Hit): void {
  if (target.closest(".chip-remove")) member.remove(field, token);
  else member.edit(field, token);
}

function handleEntryKey(event: KeyboardEvent, { member, field }: Hit): void {
  const text = field.entry.value;
  const endsWord = event.key === "," || event.key === " " || (event.key === "Enter" && !event.shiftKey);
  const lastToken = member.tokens().at(-1);
  if (endsWord && text.trim()) {
    stopEvent(event);
    member.consumeEntry(true);
  } else if (event.key === "Backspace" && text === "" && lastToken) {
    stopEvent(event);
    member.edit(field, lastToken);
  }
}

function handleKey(event: KeyboardEvent, hit: Hit): void {
  if (isInputMethodKey(event)) return;
  const token = chipTokenAt(hit.target);
  if (hit.target === hit.field.entry) handleEntryKey(event, hit);
  else if (token && (event.key === "Enter" || event.key === " ")) {
    stopEvent(event);
    activateChip(token, hit);
    // The chip has gone with its focus, and the form's keys work only from inside the form.
    focusElement(hit.field.entry);
  }
}

function handleClick(event: MouseEvent, hit: Hit): void {
  const token = chipTokenAt(hit.target);
  if (token) {
    event.preventDefault();
    activateChip(token, hit);
  } else focusElement(hit.field.entry);
}

/** Serves the fields wherever under `host` they are drawn. */
export function listenToMemberFields(host: HTMLElement, members: readonly MemberField[]): void {
  function inField<Sent extends Event>(handle: (event: Sent, hit: Hit) => void) {
    return (event: Sent) => {
      const { target } = event;
      if (!(target instanceof Element) || !target.closest(".chips-field")) return;
      for (const member of members) {
        const field = member.find();
        if (field?.field.contains(target)) handle(event, { member, field, target });
      }
    };
  }

  // The pasted text reaches the entry only after the event.
  const onPaste = inField((_, { member }) => setTimeout(() => member.consumeEntry(true), 0));
  listenToComposedText(
    host,
    inField((_, { member }) => member.consumeEntry(false)),
  );
  host.addEventListener("paste", onPaste);
  // Ahead of the form's own Enter, which would submit a half-typed list.
  host.addEventListener("keydown", inField(handleKey), { capture: true });
  host.addEventListener("click", inField(handleClick));
}
