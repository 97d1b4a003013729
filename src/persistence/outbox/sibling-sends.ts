import { createKeyedTimers } from "../../core/async/keyed-timers";
import type { FileTransfer } from "../../core/model/files";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { type ChatMessage, fileOf } from "../../core/model/message";
import { selectedConversationKey } from "../../core/model/state/selected-chat";
import { asText } from "../../core/readers";
import type { Store } from "../../core/store";
import { loadFileTransfersForUser } from "../stores/file-transfers";
import { chatKeyOfTransfer } from "../stores/lasting-transfers";
import { updateOwnLines } from "./outbox-lines";

/** Lets a burst of messages end, so that one request fetches them all. */
const FETCH_DELAY_MS = 1500;

/**
 * Shows a tab what was sent from the other tabs. The server does not send a message back to the socket that it came
 * from, and all tabs share that socket. A text mostly appears at once, through the stored outbox. Files, and texts that
 * the device could not store, come with the chat's history, which is fetched a moment later.
 */
export function createSiblingSends(store: Store, catchUp: (chatKey: string) => unknown) {
  const timers = createKeyedTimers(FETCH_DELAY_MS);

  function onMessageWritten(chatKey: string): void {
    timers.start(chatKey, () => catchUp(chatKey));
  }

  /**
   * A tab that is opened while a file still waits in another has found its line in the storage. That line goes once the
   * other tab uploads the file, whose message comes with the history.
   */
  function removeWaitingLine({ localId }: FileTransfer, chatKey: string): void {
    const isWaiting = ({ attachment }: ChatMessage) =>
      attachment?.kind === "file" && !attachment.fileId && attachment.localId === localId;
    store.set((state) => updateOwnLines(state, chatKey, isWaiting, () => null));
  }

  /** The result names the file but not its chat. The sending tab has stored that with the file's record. */
  function onFileOfferResult(frame: GatewayMessage): void {
    const fileId = asText(frame.file_id);
    if (!fileId) return;
    timers.start(`file:${fileId}`, () => {
      const state = store.get();
      const records = loadFileTransfersForUser(state.selfId ?? "");
      const record = records.find((transfer) => transfer.id === fileId);
      // A full device may have refused the record. The file's chat is then most likely the open one.
      const chatKey = record ? chatKeyOfTransfer(record) : selectedConversationKey(state);
      if (record && chatKey) removeWaitingLine(record, chatKey);
      const lines = Object.values(state.conversations).flat();
      const isShown = lines.some((line) => fileOf(line)?.fileId === fileId);
      if (chatKey && !isShown) catchUp(chatKey);
    });
  }

  return { onMessageWritten, onFileOfferResult, forget: timers.stopAll };
}
