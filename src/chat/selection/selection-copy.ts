/*
 * Copies the text of the selected messages, or starts the downloads of their files. Both handlers
 * read the store at the moment of the call, narrow the selection with resolveChatSelection and
 * return silently when nothing in it qualifies. Otherwise a toast reports the outcome, and the
 * selection itself is left as it is.
 */
import type { ShowToast } from "../../core/appearance/toast-feature";
import { writtenTextOf } from "../../core/format/message-preview";
import { type ChatMessage, fileOf } from "../../core/model/message";
import type { Store } from "../../core/store";
import { resolveChatSelection } from "./selectable";

interface SelectionCopyOptions {
  store: Store;
  showToast: ShowToast;
  copyText: (text: string) => Promise<boolean>;
  beginDownload: (fileId: string) => void;
}

function copiedTextOf(message: ChatMessage): string {
  return writtenTextOf(message) || (fileOf(message)?.name.trim() ?? "");
}

export function createChatSelectionCopyFeature({ store, showToast, copyText, beginDownload }: SelectionCopyOptions) {
  async function handleChatSelectionCopy(): Promise<void> {
    const selection = resolveChatSelection(store.get());
    if (!selection) return;
    // A message with neither text nor a file name yields "" and drops out, so it leaves no gap
    // between its neighbours.
    const text = selection.messages.map(copiedTextOf).filter(Boolean).join("\n\n");
    if (!text) showToast("Нечего копировать", { kind: "warn" });
    else if (await copyText(text)) showToast("Скопировано", { kind: "success" });
    else showToast("Не удалось скопировать", { kind: "error" });
  }

  function handleChatSelectionDownload(): void {
    const selection = resolveChatSelection(store.get());
    if (!selection) return;
    // A Set, so a file attached to two selected messages is counted and downloaded once.
    const fileIds = new Set(selection.messages.flatMap((message) => fileOf(message)?.fileId ?? []));
    const notice = fileIds.size > 0 ? `Скачиваем файлов: ${fileIds.size}` : "В выбранных сообщениях нет файлов";
    showToast(notice, { kind: "info" });
    for (const fileId of fileIds) beginDownload(fileId);
  }

  return { handleChatSelectionCopy, handleChatSelectionDownload };
}
