import { captionOf } from "../../../core/format/message-preview";
import { requireOnline, requireSent } from "../../../core/guards";
import type { AppState } from "../../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../../core/model/chat-target";
import { type FileTransfer, UPLOAD_FAILED } from "../../../core/model/files";
import type { Send } from "../../../core/model/frames/gateway-message";
import { type ChatMessage, serverMessageId } from "../../../core/model/message";
import { blobOfObjectUrl, createObjectUrl } from "../../../core/platform/object-urls";
import type { Store } from "../../../core/store";
import { withoutLines } from "../../../persistence/messages/local-removal";
import { applyFileTransfersLocal } from "../../../persistence/stores/delivery-state";
import { isLineOfUpload } from "../../../persistence/stores/lasting-transfers";
import { canStillBeRead } from "../../attach/chosen-files";
import type { FileLimits } from "../../file-limits";
import { readOwnCacheEntry } from "../cached-copy";
import { waitForConnection } from "../http/connection-wait";
import type { FileTransferStateFeature } from "../transfer-state";
import type { FileUploadsFeature } from "./file-uploads";
import { getUploadRefusal } from "./upload-refusals";

const ARRIVED = { status: "uploaded", progress: 100, error: null } as const;

interface UploadRetryOptions
  extends Pick<FileUploadsFeature, "sendFile" | "askForFile">,
    Pick<FileTransferStateFeature, "updateTransferByLocalId"> {
  store: Store;
  send: Send;
  limits: FileLimits;
  beginDownload: (fileId: string) => Promise<void>;
  scheduleSaveFileTransfers: () => void;
}

/**
 * Whether the server may still come to have the file of a failed attempt: it was given all of it, or the message may be
 * that of another device.
 */
function mayArrive({ progress, error }: FileTransfer): boolean {
  return progress === 100 && error === UPLOAD_FAILED;
}

function withoutRecord(state: AppState, localId: string): AppState {
  const transfers = state.fileTransfers.filter((transfer) => transfer.localId !== localId);
  return applyFileTransfersLocal(state, transfers);
}

function withoutAttempt(state: AppState, chatKey: string, line: ChatMessage, localId: string): AppState {
  // The server has no message that it could delete in the other tabs, which may hold this line too.
  if (serverMessageId(line) === null) return withoutLines(state, chatKey, [line]);
  const lines = (state.conversations[chatKey] ?? []).filter((other) => other !== line);
  return withoutRecord({ ...state, conversations: { ...state.conversations, [chatKey]: lines } }, localId);
}

/**
 * The second try of an own file in the open chat. Nobody knows how much of a broken upload the server has
 * kept, so the file is offered anew and the line of the failed attempt is taken back, for everybody. The server is asked
 * for the file first: if it has the whole of it after all, nothing is left to do, and in doubt the old message stays.
 */
export function createUploadRetry(options: UploadRetryOptions) {
  const { store, send, askForFile, updateTransferByLocalId } = options;
  const asked = new Set<string>();

  const findFailed = (localId: string) =>
    store.get().fileTransfers.find((transfer) => transfer.localId === localId && transfer.status === "error");

  async function readHeldFile({ id, localId, url, name, mime }: FileTransfer): Promise<File | null> {
    const bytes = (url && blobOfObjectUrl(url)) || (await readOwnCacheEntry(store, id ?? localId))?.blob;
    return bytes ? new File([bytes], name, { type: mime ?? "" }) : null;
  }

  /** Shows the file as being sent until the server has answered, so that a second click does not send it twice. */
  async function findOut(fileId: string, localId: string) {
    const patch = (change: Partial<FileTransfer>) =>
      updateTransferByLocalId(localId, (transfer) => ({ ...transfer, ...change }));
    patch({ status: "uploading" });
    let answer = await askForFile(fileId);
    while (answer === "lost") {
      await waitForConnection(store);
      answer = await askForFile(fileId);
    }
    patch(answer === "stored" ? ARRIVED : { status: "error" });
    return answer;
  }

  /**
   * Asks for a file whose page ended before the answer, since the server may have it. Not for one that went through the
   * socket: all of it might come back.
   */
  async function confirmUpload({ id, localId, isHandedOver }: FileTransfer): Promise<void> {
    if (!id || !isHandedOver || asked.has(id) || findFailed(localId)?.error !== UPLOAD_FAILED) return;
    asked.add(id);
    const answer = await askForFile(id);
    if (answer === "lost" || answer === "busy") asked.delete(id);
    if (answer === "stored" && findFailed(localId))
      updateTransferByLocalId(localId, (transfer) => ({ ...transfer, ...ARRIVED }));
  }

  /**
   * Gives a refused file its picture or player back after a reload. Not a large one: some browsers write all of it to a
   * temporary file first.
   */
  async function showKept({ isKept, localId, url, size }: FileTransfer): Promise<void> {
    const isWanted = isKept && !url && size <= options.limits.previewAutoRestoreMaxBytes;
    const entry = isWanted && (await readOwnCacheEntry(store, localId));
    if (entry) updateTransferByLocalId(localId, (transfer) => ({ ...transfer, url: createObjectUrl(entry.blob) }));
  }

  function followSignIn({ authed, netLeader, fileTransfers }: AppState): void {
    if (!authed) return;
    fileTransfers.forEach(showKept);
    if (netLeader) fileTransfers.forEach(confirmUpload);
  }
  store.watch(({ authed }) => [authed], followSignIn);
  followSignIn(store.get());

  async function sendAgain(transfer: FileTransfer, file: File, target: ChatTarget): Promise<void> {
    const chatKey = conversationKey(target);
    const findLine = () => store.get().conversations[chatKey]?.find((each) => isLineOfUpload(each, transfer));
    if (!findLine() || !requireOnline(store)) return;
    const refusal = getUploadRefusal(store.get(), file, target);
    if (refusal) {
      store.set({ status: refusal });
      return;
    }
    const answer = transfer.id && (await findOut(transfer.id, transfer.localId));
    const canBeRead = await canStillBeRead(file);
    const line = findLine();
    // The server has the file after all, or the user has deleted it meanwhile.
    if (!line || !findFailed(transfer.localId)) return;
    if (!canBeRead) {
      options.sendFile(null, target);
      return;
    }
    const id = serverMessageId(line);
    const isLost = id === null || (answer === "not_found" && !mayArrive(transfer));
    if (id !== null && isLost && !requireSent(store, send, { type: "message_delete", id })) return;
    const { localId } = transfer;
    store.set((state) => (isLost ? withoutAttempt(state, chatKey, line, localId) : withoutRecord(state, localId)));
    options.scheduleSaveFileTransfers();
    options.sendFile(file, target, captionOf(line));
  }

  return async function retryOwnFile(localId: string): Promise<void> {
    const { selected } = store.get();
    const transfer = findFailed(localId);
    if (!transfer || !selected) return;
    const file = await readHeldFile(transfer);
    // While the file was read from the cache, a second click may have sent it already.
    if (!findFailed(localId)) return;
    if (file) await sendAgain(transfer, file, selected);
    else if (transfer.id) await options.beginDownload(transfer.id);
    // The cache has given up its copy. This tells the user to choose the file anew.
    else options.sendFile(null, selected);
  };
}
