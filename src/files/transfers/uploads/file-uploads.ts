import { asName } from "../../../core/bounded-text";
import { requireSignedIn } from "../../../core/guards";
import type { AppState } from "../../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../../core/model/chat-target";
import { type FileTransfer, UNNAMED_FILE } from "../../../core/model/files";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { createObjectUrl } from "../../../core/platform/object-urls";
import { protectLiveWork } from "../../../core/platform/updates/live-work";
import { asPositiveInteger, asText } from "../../../core/readers";
import { thumbCacheId } from "../../../persistence/file-cache/blob-shelf";
import { deleteCachedFileBlob } from "../../../persistence/file-cache/cache-removal";
import { copyOf, FILE_UNREADABLE } from "../../attach/chosen-files";
import { readFileError } from "../file-error";
import { registerFileUrlToken } from "../http/file-urls";
import { NO_PROGRESS } from "../progress-meter";
import type { FileTransferStateFeature } from "../transfer-state";
import { createHiddenSending } from "./hidden-sending";
import { offerFrame, withAcceptance, withOutgoingFile, withReceipt, withRefusalNotice } from "./outgoing-file";
import type { AcceptedUploadJob, FileUploadJob } from "./upload-job";
import { describeFileOfferReason, getUploadRefusal, isPassingRefusal } from "./upload-refusals";
import { createUploadTransports, type UploadTransportOptions } from "./upload-transports";
import { announceUpload, followUploadsElsewhere } from "./uploads-elsewhere";

/** How often a file is offered, at most. Its offer may be what ends the connection each time. */
const MAX_OFFERS = 5;
/** How often the history is asked for after a missing answer. A dead connection is noticed before the last time. */
const MAX_LOOKS = 5;

interface FileUploadsOptions extends Omit<UploadTransportOptions, "onHandedOver">, FileTransferStateFeature {
  fileUploadMaxConcurrency: number;
  isFileHttpDisabled: () => boolean;
  keepWhileHidden: (isNeeded: boolean) => void;
  nextTransferId: () => string;
  markChatAutoScroll: (chatKey: string, waitForHistory: boolean) => void;
  onFileIdResolved: (fileId: string, file: File) => void;
}

function hasRecord({ fileTransfers }: AppState, { localId }: FileUploadJob): boolean {
  return fileTransfers.some((transfer) => transfer.localId === localId);
}

/** Outgoing files, from the user's choice to the receivers' receipts. A job waits, is offered, then uploads. */
export function createFileUploadsFeature(options: FileUploadsOptions) {
  const { store, send, catchUp, updateTransferByLocalId } = options;
  const transports = createUploadTransports({ ...options, onHandedOver });
  /** In the order in which the user chose the files. */
  const jobs = new Set<FileUploadJob>();
  const listJobs = (...stages: FileUploadJob["stage"][]) => [...jobs].filter((job) => stages.includes(job.stage));
  const isOwn = ({ userId }: FileUploadJob) => userId === store.get().selfId;
  const { keepConnection, follow: followConnection } = createHiddenSending({
    store,
    isSending: () => listJobs("queued", "offered", "uploading").some(isOwn),
    keepWhileHidden: options.keepWhileHidden,
  });
  const countHandedOver = () => listJobs("uploading").filter(({ filesAhead }) => filesAhead !== undefined).length;

  function refuse(status: string): false {
    store.set({ status });
    return false;
  }

  /** Answers whether the file was taken; when it was not, the status line or the sign-in dialog says why. */
  function sendFile(file: File | null, target: ChatTarget | null, caption = ""): boolean {
    const { selfId } = store.get();
    if (!requireSignedIn(store) || !selfId) return false;
    if (!file) return refuse("Выберите файл");
    if (!target) return refuse("Выберите адресата");
    const refusal = getUploadRefusal(store.get(), file, target);
    if (refusal) return refuse(refusal);
    const copy = copyOf(file);
    if (!copy) return refuse(FILE_UNREADABLE);
    const isBeingCopied = copy instanceof Promise;

    const job: FileUploadJob = {
      localId: options.nextTransferId(),
      userId: selfId,
      file: isBeingCopied ? file : copy,
      isBeingCopied,
      // Macs write some letters as two characters each, and other systems don't find such a name.
      name: file.name.normalize() || UNNAMED_FILE,
      target,
      caption: caption.trimEnd(),
      stage: "queued",
      offers: 0,
      bytesSent: 0,
      ...NO_PROGRESS,
      aborted: false,
    };
    options.markChatAutoScroll(conversationKey(target), false);
    store.set((state) => withOutgoingFile(state, job, isBeingCopied ? undefined : createObjectUrl(copy)));
    void announceUpload(store, job.localId);
    jobs.add(job);
    if (isBeingCopied) void takeCopy(job, copy);
    pumpUploadQueue();
    return true;
  }

  /** The user was quicker than the copying of the file. */
  async function takeCopy(job: FileUploadJob, copying: Promise<File | null>): Promise<void> {
    const copy = await copying;
    // The user may have deleted the file meanwhile.
    if (!jobs.has(job)) return;
    if (copy) {
      Object.assign(job, { file: copy, isBeingCopied: false });
      updateTransferByLocalId(job.localId, (transfer) => ({ ...transfer, url: createObjectUrl(copy) }));
    } else {
      jobs.delete(job);
      transports.reportFailed(job, FILE_UNREADABLE);
    }
    pumpUploadQueue();
  }

  /** Each chat gets its files in the order in which the user chose them. One that is still copied holds up no other chat. */
  function findNextToOffer(): FileUploadJob | undefined {
    const queued = listJobs("queued");
    const firstOf = (chatKey: string) => queued.find(({ target }) => conversationKey(target) === chatKey);
    return queued.find(({ target }) => !firstOf(conversationKey(target))?.isBeingCopied);
  }

  /** Makes one offer at a time, since the server need not say which one it answers. */
  function pumpUploadQueue(): void {
    const countMoving = () => listJobs("uploading").length - countHandedOver();
    const isFull = () => listJobs("offered").length > 0 || countMoving() >= options.fileUploadMaxConcurrency;
    while (store.get().authed && !isFull()) {
      const job = findNextToOffer();
      if (!job) break;
      job.stage = "offered";
      job.offers++;
      if (send(offerFrame(job, !options.isFileHttpDisabled()))) {
        store.set({ status: `Предложение файла: ${job.name}` });
        setTimeout(giveUpWaiting, options.deviceCaps.fileGetTimeoutMs, job, job.offers);
      } else {
        jobs.delete(job);
        transports.reportFailed(job);
      }
    }
    keepConnection();
  }

  /** The server may work on the file for a while. The next one need not wait for that. */
  function onHandedOver(job: FileUploadJob): void {
    job.filesAhead ??= countHandedOver();
    pumpUploadQueue();
  }

  /**
   * Later files go on without an offer that gets no answer. It fails once the history shows that the connection is alive:
   * the server may have refused it by an "error", which doesn't name it. A late answer still counts.
   */
  async function giveUpWaiting(job: FileUploadJob, offers: number): Promise<void> {
    const isStill = (stage: FileUploadJob["stage"]) => jobs.has(job) && job.stage === stage && job.offers === offers;
    if (!isStill("offered")) return;
    job.stage = "overdue";
    pumpUploadQueue();
    for (let looks = 0; looks < MAX_LOOKS && isStill("overdue"); looks++)
      if (await catchUp(conversationKey(job.target))) break;
    if (!isStill("overdue")) return;
    job.stage = "failed";
    transports.reportFailed(job);
  }

  /**
   * The connection has ended before the answer to an offer. The file is offered again, although the server may have made
   * its message. That then stays as an empty card: it looks like the same file sent from another device, which may be on
   * its way or whole, so it is the user's to delete.
   */
  function takeBackOffer(job: FileUploadJob): void {
    if (job.offers < MAX_OFFERS && !job.aborted) {
      job.stage = "queued";
      return;
    }
    jobs.delete(job);
    transports.reportFailed(job);
  }

  /** Every tab receives every result, so a result that names an unknown offer is another tab's. */
  function findUnanswered(frame: GatewayMessage): FileUploadJob | undefined {
    const localId = asText(frame.local_id);
    return listJobs("offered", "overdue", "failed").find((job) => job.localId === localId);
  }

  function failOffer(job: FileUploadJob, error: string, isKept = false): void {
    updateTransferByLocalId(job.localId, (transfer) => ({ ...transfer, status: "error", error, isKept }));
  }

  function showRefusal(job: FileUploadJob, code: string): void {
    const reason = describeFileOfferReason(code);
    const isPassing = isPassingRefusal(code);
    if (isPassing) {
      // Nothing else holds a voice note, or the text under a photo. So the line stays, for another try.
      options.onFileIdResolved(job.localId, job.file);
      store.set({ status: `Отправка отклонена: ${reason}` });
    } else {
      options.removeConversationFileMessage(conversationKey(job.target), job.localId);
      store.set((state) => withRefusalNotice(state, job.target, reason));
    }
    failOffer(job, reason, isPassing);
  }

  function startUpload(job: AcceptedUploadJob, frame: GatewayMessage): void {
    const { fileId, localId } = job;
    jobs.add(job);
    options.updateConversationFileMessage(conversationKey(job.target), localId, (message) => ({
      ...message,
      id: asPositiveInteger(frame.msg_id) ?? message.id,
      attachment: { ...message.attachment, fileId },
    }));
    updateTransferByLocalId(localId, (transfer) => ({
      ...transfer,
      id: fileId,
      status: "uploading",
      progress: 0,
      error: null,
    }));
    // The record is stored at once. A delayed save would be put off again by every step of the upload's progress; and
    // if the page died before it, the next page would find no record and show the file as sent.
    options.flushSaveFileTransfers();
    options.onFileIdResolved(fileId, job.file);
    store.set({ status: `Загрузка на сервер: ${job.name}` });

    const uploadUrl = asText(frame.upload_url);
    registerFileUrlToken(uploadUrl, asText(frame.upload_auth_token));
    const upload = uploadUrl ? transports.uploadViaHttp(job, uploadUrl) : transports.uploadViaGateway(job);
    void upload.finally(() => {
      jobs.delete(job);
      options.flushSaveFileTransfers();
      pumpUploadQueue();
    });
  }

  function takeOfferResult(frame: GatewayMessage): void {
    const job = findUnanswered(frame);
    if (!job) return;
    jobs.delete(job);
    const fileId = asText(frame.file_id);
    if (job.aborted) {
      // The user has deleted the file meanwhile, so its message goes for everybody.
      const id = asPositiveInteger(frame.msg_id);
      if (id) send({ type: "message_delete", id });
    } else if (!frame.ok) showRefusal(job, asName(frame.reason));
    else if (fileId) startUpload({ ...job, stage: "uploading", fileId }, frame);
    else failOffer(job, "missing_file_id");
    pumpUploadQueue();
  }

  function notePeer(
    frame: GatewayMessage,
    label: string,
    note: (transfer: FileTransfer, peer: string) => FileTransfer,
  ): void {
    const fileId = asText(frame.file_id);
    const peer = asText(frame.peer);
    if (!fileId || !peer) return;
    options.updateTransferByFileId(fileId, (transfer) =>
      transfer.direction === "out" ? note(transfer, peer) : transfer,
    );
    store.set({ status: `${label}: ${peer}` });
  }

  /** Answers whether the error concerns an upload that is still running here. */
  function takeError(frame: GatewayMessage): boolean {
    const { fileId, reason, label } = readFileError(frame);
    if (reason === "not_found") return transports.takeAnswer(fileId, "not_found");
    if (reason === "rate_limited") return transports.takeAnswer(fileId, "busy");
    const job = findUploading(fileId);
    if (!job) return false;
    job.aborted = true;
    transports.takeAnswer(fileId, "lost");
    updateTransferByLocalId(job.localId, (transfer) => ({ ...transfer, status: "error", error: label }));
    store.set({ status: `Ошибка файла: ${label}` });
    return true;
  }

  function handleMessage(frame: GatewayMessage): boolean {
    if (frame.type === "file_error") return takeError(frame);
    if (frame.type === "file_url" || frame.type === "file_download_begin")
      return transports.takeAnswer(asText(frame.file_id), "stored");
    if (frame.type === "file_offer_result") takeOfferResult(frame);
    else if (frame.type === "file_accept_notice") notePeer(frame, "Получатель принял файл", withAcceptance);
    else if (frame.type === "file_received") notePeer(frame, "Файл получен", withReceipt);
    else return false;
    return true;
  }

  function findUploading(fileId: string): FileUploadJob | undefined {
    return listJobs("uploading").find((job) => job.fileId === fileId && !job.aborted);
  }

  /**
   * A logout drops the files that were not accepted yet. A running upload goes on, and is completed if the same user
   * signs in again; if somebody else does, it is called off.
   */
  function followUser(userId: string | null): void {
    for (const job of jobs) {
      if (job.stage !== "uploading") jobs.delete(job);
      job.aborted ||= userId !== null && userId !== job.userId;
    }
    keepConnection();
  }

  /** The record of an unfinished upload goes only with its message, which the user has then deleted. */
  function callOffDeleted(before: AppState): void {
    let hasLeftQueue = false;
    for (const job of jobs) {
      job.aborted ||= hasRecord(before, job) && !hasRecord(seen, job);
      if (job.aborted && job.stage === "queued") hasLeftQueue = jobs.delete(job);
    }
    // Its copy may have held back the others.
    if (hasLeftQueue) pumpUploadQueue();
    // The device's copy of a refused file goes once its line is deleted, in any tab. That the record has gone doesn't tell:
    // a tab without the line may have cleared its list.
    for (const { isKept, localId } of before.fileTransfers)
      if (isKept && seen.hiddenMessages.includes(localId))
        for (const cacheId of [localId, thumbCacheId(localId)]) void deleteCachedFileBlob(seen.selfId ?? "", cacheId);
  }

  protectLiveWork(() => [...jobs].some((job) => job.stage !== "failed" && !job.aborted && isOwn(job)));
  followUploadsElsewhere(store);
  let seen = store.get();
  store.subscribe(() => {
    const before = seen;
    seen = store.get();
    if (seen.selfId !== before.selfId) followUser(seen.selfId);
    else if (seen.fileTransfers !== before.fileTransfers) callOffDeleted(before);
    const online = seen.authed;
    followConnection(before, seen);
    if (online === before.authed) return;
    if (!online) {
      for (const job of listJobs("failed")) jobs.delete(job);
      listJobs("offered", "overdue").forEach(takeBackOffer);
    }
    pumpUploadQueue();
  });

  return {
    sendFile,
    handleMessage,
    askForFile: transports.ask,
    isUploadActive: (fileId: string) => findUploading(fileId) !== undefined,
  };
}

export type FileUploadsFeature = ReturnType<typeof createFileUploadsFeature>;
