import { requireOnline, requireSent } from "../../../core/guards";
import type { AppState } from "../../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../../core/model/chat-target";
import type { FileTransfer } from "../../../core/model/files";
import type { Send } from "../../../core/model/frames/gateway-message";
import { type ChatMessage, serverMessageId } from "../../../core/model/message";
import { blobOfObjectUrl } from "../../../core/platform/object-urls";
import type { Store } from "../../../core/store";
import { withoutLines } from "../../../persistence/messages/local-removal";
import { applyFileTransfersLocal } from "../../../persistence/stores/delivery-state";
import { isLineOfUpload } from "../../../persistence/stores/lasting-transfers";
import { readOwnCacheEntry } from "../cached-copy";
import type { FileUploadsFeature } from "./file-uploads";
import { getUploadRefusal } from "./upload-refusals";

interface UploadRetryOptions extends Pick<FileUploadsFeature, "sendFile"> {
  store: Store;
  send: Send;
  beginDownload: (fileId: string) => Promise<void>;
  scheduleSaveFileTransfers: () => void;
}

function withoutAttempt(state: AppState, chatKey: string, line: ChatMessage, localId: string): AppState {
  // The server has no message that it could delete in the other tabs, which may hold this line too.
  if (serverMessageId(line) === null) return withoutLines(state, chatKey, [line]);
  const lines = (state.conversations[chatKey] ?? []).filter((other) => other !== line);
  const transfers = state.fileTransfers.filter((transfer) => transfer.localId !== localId);
  return applyFileTransfersLocal({ ...state, conversations: { ...state.conversations, [chatKey]: lines } }, transfers);
}

/**
 * The second try of an own file in the open chat. Nobody knows how much of a broken upload the server has
 * kept, so the file is offered anew and the line of the failed attempt is taken back, for everybody.
 */
export function createUploadRetry(options: UploadRetryOptions) {
  const { store, send } = options;

  const findFailed = (localId: string) =>
    store.get().fileTransfers.find((transfer) => transfer.localId === localId && transfer.status === "error");

  async function readHeldFile({ id, url, name, mime }: FileTransfer): Promise<File | null> {
    const bytes = (url && blobOfObjectUrl(url)) || (id && (await readOwnCacheEntry(store, id))?.blob);
    return bytes ? new File([bytes], name, { type: mime ?? "" }) : null;
  }

  function sendAgain(transfer: FileTransfer, file: File, target: ChatTarget): void {
    const chatKey = conversationKey(target);
    const line = store.get().conversations[chatKey]?.find((each) => isLineOfUpload(each, transfer));
    if (!line || !requireOnline(store)) return;
    const refusal = getUploadRefusal(store.get(), file, target);
    if (refusal) {
      store.set({ status: refusal });
      return;
    }
    const id = serverMessageId(line);
    if (id !== null && !requireSent(store, send, { type: "message_delete", id })) return;
    store.set((state) => withoutAttempt(state, chatKey, line, transfer.localId));
    options.scheduleSaveFileTransfers();
    options.sendFile(file, target, line.text);
  }

  return async function retryOwnFile(localId: string): Promise<void> {
    const { selected } = store.get();
    const transfer = findFailed(localId);
    if (!transfer || !selected) return;
    const file = await readHeldFile(transfer);
    // While the file was read from the cache, a second click may have sent it already.
    if (!findFailed(localId)) return;
    if (file) sendAgain(transfer, file, selected);
    else if (transfer.id) await options.beginDownload(transfer.id);
  };
}
