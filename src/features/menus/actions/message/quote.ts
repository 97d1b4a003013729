/*
 * Turns a pressed message into quoted lines and adds them to what is typed in the composer.
 */
import { captionOf } from "../../../../core/format/message-preview";
import { splitLines } from "../../../../core/format/split-lines";
import type { MenuMessage } from "../../../../core/model/dialogs/context-menu";
import { fileOf } from "../../../../core/model/message";
import { FINISH_EDITING_FIRST } from "../../../composer/send/send-menu";
import type { MenuServices } from "../menu-services";

/**
 * Text selected in the message wins, then its caption or text, then the file's name. An empty
 * result means there is nothing to quote.
 */
function quoteSource({ message, selectedText }: MenuMessage): string {
  if (selectedText) return selectedText;
  return captionOf(message) ? message.text.trimEnd() : (fileOf(message)?.name.trim() ?? "");
}

function appendQuote(typed: string, source: string): string {
  const quote = splitLines(source.trim())
    .map((line) => `> ${line}\n`)
    .join("");
  // A typed "Hi " and a source of two lines, a and b, give "Hi", a blank line, "> a" and "> b".
  // The closing line break leaves the cursor's line free for the answer.
  return typed.trimEnd() ? `${typed.trimEnd()}\n\n${quote}` : quote;
}

export type QuoteServices = Pick<
  MenuServices,
  "store" | "showToast" | "getComposerText" | "applyComposerInput" | "scheduleFocusComposer"
>;

/** Answers false when there was a reason not to; the reason is then on the screen. */
export function quoteIntoComposer({ store, showToast, ...composer }: QuoteServices, subject: MenuMessage): boolean {
  const source = quoteSource(subject);
  const { editing } = store.get();
  // Checked before any change, so a refused quote leaves the draft and the composer as they were.
  if (editing || !source) {
    showToast(editing ? FINISH_EDITING_FIRST : "Нечего цитировать", { kind: "warn" });
    return false;
  }
  store.set({ forwardDraft: null });
  composer.scheduleFocusComposer();
  composer.applyComposerInput(appendQuote(composer.getComposerText(), source));
  return true;
}
