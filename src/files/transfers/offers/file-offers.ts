/*
 * Turns "file_offer" frames into chat lines and alerts, and carries out the decision on each
 * offer. A frame is read into an offer, merged into its conversation, announced, and then either
 * accepted for a preview or put in the list "fileOffersIn". A decision of the user takes the offer
 * out of that list and records it as a transfer. The wishes remember what has been accepted, and
 * the request queue watches for the answer. Both are consulted before an offer is taken or listed,
 * so a repeated frame changes little.
 */
import type { ShowToast } from "../../../core/appearance/toast-feature";
import { asFileName, asLongText, asName } from "../../../core/bounded-text";
import type { AppState } from "../../../core/model/app-state";
import { dmKey, roomKey } from "../../../core/model/chat-target";
import {
  type FileOffer,
  type FileTransfer,
  isTerminalTransferStatus,
  type TransferStatus,
  UNKNOWN_PEER,
  UNNAMED_FILE,
} from "../../../core/model/files";
import type { GatewayMessage, Send } from "../../../core/model/frames/gateway-message";
import type { ChatMessage } from "../../../core/model/message";
import { withoutMenu } from "../../../core/model/state/dialogs";
import { nowSeconds } from "../../../core/platform/clock";
import { asPositiveInteger, asText } from "../../../core/readers";
import type { Store } from "../../../core/store";
import { mergeConversations } from "../../../persistence/messages/merge-messages";
import { applyFileTransfersLocal } from "../../../persistence/stores/delivery-state";
import { isLastingTransfer } from "../../../persistence/stores/lasting-transfers";
import type { FileWishes } from "../file-wishes";
import { findTransfer } from "../known-file";
import type { FileGetQueue } from "../requests/file-get-queue";
import { withoutFileOffer } from "../transfer-state";
import { announceFileOffer, isAttendingTab } from "./offer-alerts";

interface FileOffersOptions {
  store: Store;
  send: Send;
  isFileHttpDisabled: () => boolean;
  nextTransferId: () => string;
  wishes: FileWishes;
  fileGet: Pick<FileGetQueue, "enqueue" | "awaitAnswer" | "isWorthAsking">;
  scheduleSaveFileTransfers: () => void;
  showToast: ShowToast;
}

/**
 * Fills every gap with a fallback except the id, which may come out empty; receiveOffer drops such
 * an offer. A frame without a usable size gives 0, and one without a sender gives UNKNOWN_PEER.
 */
function readOffer(frame: GatewayMessage): FileOffer {
  const mime = asName(frame.mime);
  return {
    id: asText(frame.file_id),
    from: asText(frame.from) || UNKNOWN_PEER,
    name: asFileName(frame.name) || UNNAMED_FILE,
    size: asPositiveInteger(frame.size) ?? 0,
    room: asText(frame.room) || null,
    ...(mime && { mime }),
  };
}

/**
 * The time is that of the arrival by the local clock, as nothing in the frame is read for it. The
 * attachment carries the file id, by which the line is later found again.
 */
function offerMessage(
  { id, from, name, size, room, mime }: FileOffer,
  frame: GatewayMessage,
  selfId: string | null,
): ChatMessage {
  return {
    kind: "in",
    from,
    to: selfId ?? "",
    ...(room && { room }),
    text: asLongText(frame.text),
    ts: nowSeconds(),
    id: asPositiveInteger(frame.msg_id),
    attachment: { kind: "file", fileId: id, name, size, ...(mime && { mime }) },
  };
}

/**
 * Looks at the direction too, unlike findTransfer. The caller overwrites the record it gets, and
 * an outgoing record with the same file id must not be turned into an incoming one.
 */
function findIncoming(state: AppState, fileId: string): FileTransfer | undefined {
  return state.fileTransfers.find(({ id, direction }) => id === fileId && direction === "in");
}

/** Incoming files: their chat lines, and the decision to take or refuse them. */
export function createFileOffersFeature(options: FileOffersOptions) {
  const { store, send, wishes, fileGet, scheduleSaveFileTransfers } = options;

  const findOffer = (fileId: string) => store.get().fileOffersIn.find(({ id }) => id === fileId);

  /** Moves the offer from the list of open decisions to the transfers. */
  function withDecision(state: AppState, offer: FileOffer | undefined, status: TransferStatus): AppState {
    // The decision may come for a file that is not in the list. There is then no name or size to
    // build a record from, so the transfers stay as they are.
    if (!offer) return state;
    // An earlier record keeps its local id and whatever else the offer does not replace, but
    // starts again at progress 0.
    const earlier = findIncoming(state, offer.id);
    const transfer: FileTransfer = {
      ...earlier,
      localId: earlier?.localId ?? options.nextTransferId(),
      id: offer.id,
      name: offer.name,
      size: offer.size,
      mime: offer.mime ?? null,
      direction: "in",
      peer: offer.from,
      room: offer.room,
      status,
      progress: 0,
    };
    const { fileTransfers } = state;
    // An earlier record is replaced where it stands, so the list does not jump; a new one goes to
    // the top. The lookup by identity works because "earlier" was taken from this same state.
    const transfers = earlier
      ? fileTransfers.with(fileTransfers.indexOf(earlier), transfer)
      : [transfer, ...fileTransfers];
    return applyFileTransfersLocal(withoutFileOffer(state, offer.id), transfers);
  }

  // The offer is read first, since the store update below removes it from the list and its name is
  // needed for the status.
  function acceptFileOffer(fileId: string): void {
    if (!fileId) return;
    const offer = findOffer(fileId);
    // Marks the file as asked for by the user, which lets the queue treat it differently from a
    // preview.
    wishes.want(fileId, { fetch: true });
    const overHttp = !options.isFileHttpDisabled();
    const sent = send({ type: "file_accept", file_id: fileId, ...(overHttp && { transport: "http" }) });
    const status = offer ? `Принят файл: ${offer.name}` : "Файл принят";
    store.set((state) => ({ ...withoutMenu(withDecision(state, offer, "offering")), status }));
    scheduleSaveFileTransfers();
    // A sent acceptance is itself the request, so the queue only starts the timeout for its
    // answer. If it could not be sent, the file goes to the queue as an ordinary request of high
    // priority.
    if (sent) fileGet.awaitAnswer(fileId, "high");
    else fileGet.enqueue(fileId);
  }

  /** Lets the preview arrive without a click. Only a whole file that comes of it gets a record. */
  function acceptForPreview(fileId: string): void {
    // Without "fetch" the wish does not count as the user's own. It still keeps acceptOrList from
    // handling the same offer again.
    wishes.want(fileId, { accepted: true });
    if (send({ type: "file_accept", file_id: fileId, transport: "http" })) fileGet.awaitAnswer(fileId, "prefetch");
  }

  // Makes no wish. The record with the status "rejected" also keeps a repeated offer of the file
  // from being listed again while it stands.
  function rejectFileOffer(fileId: string): void {
    if (!fileId) return;
    const offer = findOffer(fileId);
    send({ type: "file_reject", file_id: fileId });
    const status = offer ? `Отклонен файл: ${offer.name}` : "Файл отклонен";
    store.set((state) => ({ ...withoutMenu(withDecision(state, offer, "rejected")), status }));
    scheduleSaveFileTransfers();
  }

  // Drops a record only if its transfer has ended and isLastingTransfer does not claim it. Running
  // ones stay whatever their age.
  function clearCompletedTransfers(): void {
    const state = store.get();
    const kept = state.fileTransfers.filter(
      (transfer) => !isTerminalTransferStatus(transfer.status) || isLastingTransfer(state, transfer),
    );
    store.set({ ...applyFileTransfersLocal(state, kept), status: "Список передач очищен" });
    scheduleSaveFileTransfers();
  }

  /** One tab asks for the preview, if it is worth that; the others leave the decision to the user. */
  function acceptOrList(offer: FileOffer): void {
    const state = store.get();
    // A transfer or a wish means that the file has been dealt with, so the offer is neither
    // accepted nor listed a second time.
    if (findTransfer(state, offer.id) || wishes.get(offer.id)) return;
    // If any of the three conditions fails, the offer waits for the user. Signed out, for
    // instance, even the focused tab just lists it.
    if (state.authed && isAttendingTab() && fileGet.isWorthAsking(offer.id)) acceptForPreview(offer.id);
    else if (!findOffer(offer.id)) store.set({ fileOffersIn: [...state.fileOffersIn, offer] });
  }

  function receiveOffer(frame: GatewayMessage): void {
    const offer = readOffer(frame);
    // Without an id the file could be neither accepted nor found again, so not even a chat line is
    // made.
    if (!offer.id) return;
    // A room's offer belongs to the room and a direct one to the sender. The line and the alert
    // share this key, which is how the alert can tell that the chat is open.
    const chatKey = offer.room ? roomKey(offer.room) : dmKey(offer.from);
    const message = offerMessage(offer, frame, store.get().selfId);
    // Put in its place by time, not at the end. The first offer has to wait until this code is loaded, and later
    // messages may have overtaken it.
    store.set((state) => ({
      ...state,
      conversations: mergeConversations(state.conversations, { [chatKey]: [message] }),
    }));

    announceFileOffer(store, offer, chatKey, options.showToast);
    acceptOrList(offer);
  }

  // Answers whether the frame was an offer, not whether it was usable: one without a file id also
  // gives true.
  function handleMessage(frame: GatewayMessage): boolean {
    if (frame.type !== "file_offer") return false;
    receiveOffer(frame);
    return true;
  }

  return { handleMessage, accept: acceptFileOffer, reject: rejectFileOffer, clearCompleted: clearCompletedTransfers };
}
