/*
 * Keeps transfer records and the chat lines of outgoing files in step with what happens to a file.
 * Callers name a record by its local id or by the server's file id and pass a function that makes
 * the new record from the old one. Each such update goes through the store and then schedules a
 * save. Chat lines are found by local id alone, since an outgoing line has that before the server
 * has answered.
 */
import type { AppState } from "../../core/model/app-state";
import type { FileMeta, FileTransfer } from "../../core/model/files";
import type { ChatMessage, FileAttachment } from "../../core/model/message";
import type { Store } from "../../core/store";
import { replaceInOrder } from "../../persistence/messages/merge-messages";
import { applyFileTransfersLocal } from "../../persistence/stores/delivery-state";
import { installUrlRelease } from "./held-urls";

type TransferUpdater = (transfer: FileTransfer) => FileTransfer;
type FileMessage = ChatMessage & { attachment: FileAttachment };

interface FileTransferStateOptions {
  store: Store;
  scheduleSaveFileTransfers: () => void;
}

/**
 * Gives a transfer the address of the file's copy in the device cache. A received file has thereby arrived. A sent one
 * has been in the cache since before its upload, so its status stays.
 */
export function withCachedCopy(transfer: FileTransfer, url: string, meta: FileMeta): FileTransfer {
  if (transfer.direction === "out") return { ...transfer, url };
  // The order of the spreads matters: `meta` replaces the name, size and type of the record, and
  // the fields after it win over both.
  return { ...transfer, ...meta, url, status: "complete", progress: 100, error: null };
}

export function withoutFileOffer(state: AppState, fileId: string): AppState {
  const fileOffersIn = state.fileOffersIn.filter(({ id }) => id !== fileId);
  // Without a matching offer the same state object comes back, so a comparison by identity sees no
  // change.
  return fileOffersIn.length === state.fileOffersIn.length ? state : { ...state, fileOffersIn };
}

function carriesFile(message: ChatMessage, localId: string): message is FileMessage {
  return message.attachment?.kind === "file" && message.attachment.localId === localId;
}

/** The writer of transfer records and of the chat lines that stand for outgoing files. */
export function createFileTransferStateFeature({ store, scheduleSaveFileTransfers }: FileTransferStateOptions) {
  // Must run once per store, before records change, so that addresses dropped later are noticed.
  installUrlRelease(store);

  function updateTransfers(matches: (transfer: FileTransfer) => boolean, update: TransferUpdater): void {
    const { fileTransfers } = store.get();
    // With no match the store is left alone and its subscribers are not woken; the save below is
    // scheduled all the same.
    if (fileTransfers.some(matches)) {
      const updated = fileTransfers.map((transfer) => (matches(transfer) ? update(transfer) : transfer));
      store.set((state) => applyFileTransfersLocal(state, updated));
    }
    scheduleSaveFileTransfers();
  }

  function updateTransferByLocalId(localId: string, update: TransferUpdater): void {
    updateTransfers((transfer) => transfer.localId === localId, update);
  }

  function updateTransferByFileId(fileId: string, update: TransferUpdater): void {
    updateTransfers((transfer) => transfer.id === fileId, update);
  }

  function setLines(chatKey: string, lines: ChatMessage[]): void {
    store.set({ conversations: { ...store.get().conversations, [chatKey]: lines } });
  }

  function updateConversationFileMessage(
    chatKey: string,
    localId: string,
    update: (message: FileMessage) => ChatMessage,
  ): void {
    // A chat that is not loaded counts as empty, and a line that the user has deleted is not
    // brought back.
    const lines = store.get().conversations[chatKey] ?? [];
    const message = lines.find((line) => carriesFile(line, localId));
    if (!message) return;
    // The update may give the line its server id, so duplicates are looked for by the new id, not
    // the old one.
    const updated = update(message);
    // The history may have brought the message before the server's answer named it.
    const others = lines.filter((line) => line === message || !line.id || line.id !== updated.id);
    setLines(chatKey, replaceInOrder(others, message, updated));
  }

  function removeConversationFileMessage(chatKey: string, localId: string): void {
    const lines = store.get().conversations[chatKey] ?? [];
    const kept = lines.filter((line) => !carriesFile(line, localId));
    // The store is written only if a line really went.
    if (kept.length < lines.length) setLines(chatKey, kept);
  }

  return {
    updateTransferByLocalId,
    updateTransferByFileId,
    updateConversationFileMessage,
    removeConversationFileMessage,
  };
}

export type FileTransferStateFeature = ReturnType<typeof createFileTransferStateFeature>;
