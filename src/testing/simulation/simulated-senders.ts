import { vi } from "vitest";
import { sleep } from "../../core/async/sleep";
import type { AppState } from "../../core/model/app-state";
import type { FileTransfer } from "../../core/model/files";
import type { FrameOf, GatewayMessage, OutgoingFrame, Send } from "../../core/model/frames/gateway-message";
import { nowSeconds } from "../../core/platform/clock";
import { detectDeviceCaps } from "../../core/platform/device/device-caps";
import { fileLimitsFor } from "../../files/file-limits";
import { createFileTransferStateFeature } from "../../files/transfers/transfer-state";
import { createFileUploadsFeature } from "../../files/transfers/uploads/file-uploads";
import { createUploadRetry } from "../../files/transfers/uploads/upload-retry";
import { createSharedTransfers } from "../../persistence/local-state/shared-transfers";
import { withoutLines } from "../../persistence/messages/local-removal";
import { withUnsentFiles } from "../../persistence/snapshot/unsent-files";
import { isLineOfUpload } from "../../persistence/stores/lasting-transfers";
import { createLostChanges } from "../../realtime/connection/lost-changes";
import { createOfferAnswers } from "../../realtime/connection/offer-answers";
import { createOutbound } from "../../realtime/connection/outbound";
import { handleServerMessage } from "../../realtime/handlers/dispatcher";
import { ONLINE, OUTAGE, signedInStore } from "../app-store";
import { emptyResponse, stubFetch } from "../fakes/fake-fetch";
import { PEER, PEER_ID, PEER_KEY, SELF_ID } from "../messages";
import { frameServices } from "../signed-in";

const LATENCY_MS = 30;

/** What a server is free to do. */
export interface FileServerHabits {
  clockAheadSeconds: number;
  /** How long it works on a file before it has an address for it. */
  workMs: number;
  /** How long it takes for each piece of an upload. */
  pieceMs: number;
  /** How much it keeps of a piece whose connection breaks. */
  keptShare: number;
  takesHttp: boolean;
  /** Whether its answer says which offer it is to, and which message it has made. */
  namesOffers: boolean;
  namesMessages: boolean;
  /** Whether a message says what its file is called. */
  namesFiles: boolean;
  /** Whether the user's other devices hear of a message at once. */
  tellsDevices: boolean;
  /** How the text of a file without a caption begins. */
  placeholder: string;
}

export interface Drop {
  /** Whether the server still gets what was on its way. */
  arrives: boolean;
  /** How long the client takes the dead connection for a good one. */
  unnoticedMs: number;
  awayMs: number;
}

interface StoredFile {
  id: string;
  msgId: number;
  name: string;
  size: number;
  text: string;
  ts: number;
  storedBytes: number;
  stage: "incomplete" | "in work" | "ready" | "deleted";
  /** Whether its sender has been told of it, and so can upload it. */
  isKnown: boolean | "not yet";
  sender: { isSending: (fileId: string) => boolean; isConnected: () => boolean; reachServer: () => Promise<void> };
}

/** Devices on which one user sends files to one chat, and their server. Time is fake, and moved by the test. */
export function simulateSenders(deviceCount: number, habits: FileServerHabits) {
  vi.useFakeTimers();
  localStorage.clear();
  const files: StoredFile[] = [];
  /** The messages that a client has deleted although the file was whole, or on its way. */
  const wronglyDeleted: string[] = [];

  const isWhole = ({ stage }: StoredFile) => stage === "in work" || stage === "ready";

  function rowOf({ id, msgId, name, size, text, ts }: StoredFile) {
    const file = { kind: "file", file_id: id, size, ...(habits.namesFiles && { name }) };
    return { id: msgId, from: SELF_ID, to: PEER_ID, ts, text: text || habits.placeholder, attachment: file };
  }

  function reserve({ name, size, text = "" }: FrameOf<"file_offer">, sender: Sender): StoredFile {
    const msgId = files.length + 1;
    const id = `f${msgId}`;
    const ts = nowSeconds() + habits.clockAheadSeconds;
    return { id, msgId, name, size, text, ts, storedBytes: 0, stage: "incomplete", isKnown: "not yet", sender };
  }

  function complete(file: StoredFile): void {
    if (file.stage !== "incomplete" || file.storedBytes !== file.size) return;
    file.stage = "in work";
    setTimeout(() => {
      if (file.stage === "in work") file.stage = "ready";
    }, habits.workMs);
  }

  function deleteMessage(file: StoredFile | undefined): GatewayMessage {
    if (!file || file.stage === "deleted") return { type: "message_deleted", ok: false, reason: "not_found" };
    if (isWhole(file)) wronglyDeleted.push(`${file.id}, whole`);
    else if (file.isKnown === "not yet" || file.sender.isSending(file.id))
      wronglyDeleted.push(`${file.id}, on its way`);
    file.stage = "deleted";
    return { type: "message_deleted", id: file.msgId, from: SELF_ID, to: PEER_ID };
  }

  function answer(frame: OutgoingFrame, sender: Sender): GatewayMessage[] {
    const named = "file_id" in frame ? files.find(({ id }) => id === frame.file_id) : undefined;
    const tellOthers = (event: GatewayMessage) => {
      for (const other of senders) if (other !== sender) other.tell(event);
    };
    switch (frame.type) {
      case "file_offer": {
        const file = reserve(frame, sender);
        files.push(file);
        if (habits.tellsDevices) tellOthers({ type: "message", ...rowOf(file) });
        return [
          {
            ...{ type: "file_offer_result", ok: true, file_id: file.id },
            ...(habits.namesOffers && { local_id: frame.local_id }),
            ...(habits.namesMessages && { msg_id: file.msgId }),
            ...(habits.takesHttp && { upload_url: `https://h/${file.msgId}`, upload_auth_token: "secret" }),
          },
        ];
      }
      case "file_chunk":
        if (named) named.storedBytes += atob(frame.data).length;
        return [];
      case "file_upload_complete":
        if (named) complete(named);
        return [];
      case "file_get":
        return named?.stage === "ready"
          ? [{ type: "file_url", file_id: named.id, url: "https://h/file" }]
          : [{ type: "file_error", file_id: frame.file_id, reason: "not_found" }];
      case "message_delete": {
        const event = deleteMessage(files[frame.id - 1]);
        if (event.id) tellOthers(event);
        return [event];
      }
      case "history": {
        const rows = files.filter(({ stage }) => stage !== "deleted").map(rowOf);
        return [{ type: "history_result", peer: PEER_ID, before_id: 0, has_more: false, rows }];
      }
      default:
        return [];
    }
  }

  /** Opens the app on a device. `wanted` counts the files that its user wants to be sent. */
  function startSender(device: number, wanted = { count: 0 }, before: Partial<AppState> = {}) {
    const friends = [{ id: PEER_ID, online: true, unread: 0, last_seen_at: null }];
    const store = signedInStore({ friends, ...before });
    const storageName = `device-${device}`;
    const stored = createSharedTransfers(store);
    const fileTransfers = stored.load(storageName).map((transfer) => {
      // The device has kept the bytes of the files that the server had accepted.
      const url = before.fileTransfers?.find(({ localId }) => localId === transfer.localId)?.url;
      return { ...transfer, ...(url && { url }) };
    });
    store.set({ fileTransfers });
    const whenCaughtUp: ((hasCome: boolean) => void)[] = [];
    let hasEnded = false;
    let link = connect();

    function connect() {
      return { isAlive: true, isOpen: true, arrives: true, offers: createOfferAnswers() };
    }

    const write: Send = (frame) => {
      const own = link;
      if (!own.isOpen) return false;
      own.offers.noteWritten(frame);
      setTimeout(() => {
        if (own.isAlive || own.arrives) for (const reply of answer(frame, sender)) tell(reply, own);
      }, LATENCY_MS);
      return true;
    };
    const lostChanges = createLostChanges(store, write);
    const outbound = createOutbound(store, write, () => lostChanges);
    const { send } = outbound;
    const services = frameServices(store, send);
    let heldUpTo = 0;
    services.history.heldUpTo = () => heldUpTo;

    function tell(frame: GatewayMessage, own = link): void {
      setTimeout(() => {
        const offered = frame.type === "file_offer_result" && files.find(({ id }) => id === frame.file_id);
        if (offered) offered.isKnown = own.isAlive;
        if (own.isAlive) hear(own.offers.withOffer(frame));
      }, LATENCY_MS);
    }

    function hear(frame: GatewayMessage): void {
      outbound.noteAnswer(frame);
      if (uploads.handleMessage(frame) || frame.type.startsWith("file_")) return;
      const records = sender.transfers();
      handleServerMessage(frame, store, services);
      // This device had taken the message for that of its own failed file. It was another device's, which has deleted it.
      const isDeleted = ({ id }: FileTransfer) => files.some((file) => file.id === id && file.stage === "deleted");
      const hasGone = (transfer: FileTransfer) => isDeleted(transfer) && !sender.transfers().includes(transfer);
      wanted.count -= records.filter(hasGone).length;
      if (frame.type !== "history_result") return;
      lostChanges.onHistory(frame);
      for (const resolve of whenCaughtUp.splice(0)) resolve(true);
    }

    function catchUp(): Promise<boolean> {
      heldUpTo = Math.max(0, ...sender.lines().map(({ id }) => id ?? 0));
      send({ type: "history", peer: PEER_ID, before_id: 0, limit: 200 });
      return new Promise((resolve) => {
        whenCaughtUp.push(resolve);
        setTimeout(resolve, 12_000, false);
      });
    }

    const transferState = createFileTransferStateFeature({ store, scheduleSaveFileTransfers() {} });
    const uploads = createFileUploadsFeature({
      ...transferState,
      store,
      send,
      deviceCaps: detectDeviceCaps(),
      getBufferedAmount: () => 0,
      catchUp,
      fileUploadMaxConcurrency: 2,
      isFileHttpDisabled: () => false,
      keepWhileHidden: () => {},
      disableFileHttp() {},
      reportIncident: () => true,
      nextTransferId: () => `ft-${device}-${++offers}`,
      markChatAutoScroll() {},
      onFileIdResolved() {},
      flushSaveFileTransfers() {},
    });
    const retryOwnFile = createUploadRetry({
      ...uploads,
      ...transferState,
      store,
      send,
      limits: fileLimitsFor(detectDeviceCaps()),
      beginDownload: async () => {},
      scheduleSaveFileTransfers() {},
    });

    const sender = {
      tell,
      catchUp,
      isSending: (fileId: string) => !hasEnded && uploads.isUploadActive(fileId),
      isConnected: () => link.isAlive,
      /** Waits for ever on a dead connection that nobody has noticed. */
      async reachServer(): Promise<void> {
        if (link.isAlive) return;
        if (link.isOpen) await new Promise(() => {});
        throw new TypeError("Failed to fetch");
      },
      transfers: () => store.get().fileTransfers,
      lines: () => store.get().conversations[PEER_KEY] ?? [],
      /** The lines of files that a page has left without an answer to their offers. They count as failed. */
      abandoned: () =>
        sender.lines().filter((line) => !line.id && !sender.transfers().some((each) => isLineOfUpload(line, each))),
      wanted: () => wanted.count,
      pick(file: File, caption: string): void {
        if (uploads.sendFile(file, PEER, caption)) wanted.count++;
      },
      async retry(): Promise<void> {
        const failed = sender.transfers().find(({ status }) => status === "error");
        if (failed) await retryOwnFile(failed.localId);
      },
      /** The user deletes the newest file that the server has not named. */
      callOff(): void {
        const line = sender.lines().findLast(({ id }) => !id);
        if (!line) return;
        wanted.count--;
        store.set((state) => withoutLines(state, PEER_KEY, [line]));
      },
      drop({ arrives, unnoticedMs, awayMs }: Drop): void {
        if (!link.isAlive) return;
        const own = Object.assign(link, { isAlive: false, arrives });
        setTimeout(() => {
          own.isOpen = false;
          store.set(OUTAGE);
          outbound.onSessionLost();
          for (const resolve of whenCaughtUp.splice(0)) resolve(false);
        }, unnoticedMs);
        setTimeout(() => {
          if (hasEnded) return;
          link = connect();
          store.set(ONLINE);
          void catchUp();
        }, unnoticedMs + awayMs);
      },
      reload(): void {
        stored.save(storageName);
        hasEnded = true;
        Object.assign(link, { isAlive: false, isOpen: false });
        store.set(OUTAGE);
        const { hiddenMessages, fileTransfers, ...rest } = store.get();
        const conversations = withUnsentFiles(storageName, rest.conversations, fileTransfers);
        const page = startSender(device, wanted, { conversations, hiddenMessages, fileTransfers });
        senders[device] = page;
        void page.catchUp();
      },
    };
    return sender;
  }

  type Sender = ReturnType<typeof startSender>;
  let offers = 0;
  const senders = Array.from({ length: deviceCount }, (_, device) => startSender(device));

  stubFetch(async ({ url, method, body, headers }) => {
    const file = files[Number(url.split("/").at(-1)) - 1];
    await file?.sender.reachServer();
    await sleep(method === "PATCH" ? habits.pieceMs : LATENCY_MS);
    if (!file || file.stage === "deleted") return emptyResponse(404);
    // A refusal need not say where the upload stands.
    if (body && Number(headers["Upload-Offset"]) !== file.storedBytes) return emptyResponse(409);
    if (body) file.storedBytes += file.sender.isConnected() ? body.size : Math.floor(body.size * habits.keptShare);
    await file.sender.reachServer();
    return emptyResponse(204, { "Upload-Offset": String(file.storedBytes) });
  });

  return { files, senders, wronglyDeleted, isWhole, habits };
}
