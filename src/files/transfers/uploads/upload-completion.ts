import { sleep } from "../../../core/async/sleep";
import { conversationKey } from "../../../core/model/chat-target";
import type { Send } from "../../../core/model/frames/gateway-message";
import type { DeviceCaps } from "../../../core/platform/device/device-caps";
import type { Store } from "../../../core/store";
import { waitForConnection } from "../http/connection-wait";
import { retryDelayMs, retryPolicyFor } from "../retry-policy";
import type { FileTransferStateFeature } from "../transfer-state";
import type { SocketLink } from "./socket-upload";
import type { AcceptedUploadJob } from "./upload-job";

/** Unanswered questions after which an upload counts as arrived. A dead connection is noticed before the second. */
const MAX_SILENCES = 2;
/** Enough for the server to refuse a file that went through the socket. */
const REFUSAL_MS = 1000;
/** How often the history is asked for behind such a file. A dead connection is noticed before the last time. */
const MAX_LOOKS = 5;

/**
 * "lost" when the connection ended before the server had answered, and "silence" when only the time did. "busy" when the
 * server refused the question for now.
 */
type Answer = "stored" | "not_found" | "busy" | "lost" | "silence";

/** What has become of the word that the upload is complete. "in doubt": it may have been lost with a connection. */
type Completion = "due" | "written" | "in doubt" | "read";

/**
 * The server refuses a second completion of a file that it has. So it is due again only if the first may have been lost.
 * An answer from behind a written one proves that the server has read that, and is still busy with the file.
 */
function completionAfter(answer: Answer, before: Completion): Completion {
  if (before === "read") return "read";
  if (before === "in doubt") return answer === "not_found" ? "due" : "in doubt";
  if (answer === "lost") return "in doubt";
  return answer === "silence" ? "written" : "read";
}

export interface UploadCompletionOptions extends Pick<FileTransferStateFeature, "updateTransferByLocalId"> {
  store: Store;
  send: Send;
  deviceCaps: DeviceCaps;
  /** Fetches the chat's newest history. True once the answer has been applied, false when none has come in time. */
  catchUp: (chatKey: string) => Promise<boolean>;
  /** The server has been given the whole file by HTTP. Only its answer is missing. */
  onHandedOver: (job: AcceptedUploadJob) => void;
  flushSaveFileTransfers: () => void;
}

/**
 * Tells the server that an upload is complete, and finds out whether it has the whole file. The server does not answer
 * the completion. So the client asks for the file right after it, and the upload has arrived if the server replies with
 * the file's address, or begins to send it.
 */
export function createUploadCompletion(options: UploadCompletionOptions) {
  const { store, send, deviceCaps, catchUp, onHandedOver } = options;
  const policy = retryPolicyFor("file_not_found", deviceCaps);
  /** By file id. */
  const questions = new Map<string, (answer: Answer) => void>();

  function ask(fileId: string): Promise<Answer> {
    return new Promise((resolve) => {
      const stopWatching = store.subscribe(() => !store.get().authed && settle("lost"));
      const timer = setTimeout(() => settle("silence"), deviceCaps.fileGetTimeoutMs);

      function settle(answer: Answer): void {
        stopWatching();
        clearTimeout(timer);
        questions.delete(fileId);
        resolve(answer);
      }

      questions.set(fileId, settle);
      send({ type: "file_get", file_id: fileId, transport: "http" });
    });
  }

  /** Answers whether a question about the file was open. */
  function takeAnswer(fileId: string, answer: Answer): boolean {
    const settle = questions.get(fileId);
    settle?.(answer);
    return settle !== undefined;
  }

  const wasReceived = (fileId: string) =>
    store.get().fileTransfers.some(({ id, receivedBy }) => id === fileId && receivedBy?.length);

  /**
   * Answers whether the connection has brought the server all that was sent. On a dead network path the socket takes
   * the bytes and stays open, so an answer to a request from behind the file is waited for. The first answer may be to
   * an earlier request.
   */
  async function hasHeld(job: AcceptedUploadJob, link: SocketLink): Promise<boolean> {
    const mayGoOn = () => !job.aborted && link.isUnbroken();
    await sleep(REFUSAL_MS);
    for (let looks = 0, answers = 0; looks < MAX_LOOKS && answers < 2 && mayGoOn(); looks++)
      answers += Number(await catchUp(conversationKey(job.target)));
    return mayGoOn();
  }

  /** Answers whether the server has the whole file. `link` is given if the file went through the socket. */
  async function complete(job: AcceptedUploadJob, link?: SocketLink): Promise<boolean> {
    const { fileId, localId } = job;
    function sayComplete(): boolean {
      // If the page dies now, the next one must know that the server may have the file.
      options.updateTransferByLocalId(localId, (transfer) => ({ ...transfer, progress: 100, isHandedOver: !link }));
      options.flushSaveFileTransfers();
      const hasLeft = send({ type: "file_upload_complete", file_id: fileId });
      if (hasLeft && !link) onHandedOver(job);
      return hasLeft;
    }
    // A server without HTTP would answer the question by sending the whole file back. So it is asked only if the
    // connection has broken.
    if (link && sayComplete() && (await hasHeld(job, link))) return true;

    let completion: Completion = link ? "in doubt" : "due";
    let attempts = 0;
    let silences = 0;
    // The server may take the files in turn, so each one that is ahead is allowed as many tries as this one.
    while (attempts <= policy.maxRetries * (1 + (job.filesAhead ?? 0))) {
      await waitForConnection(store);
      if (job.aborted) return false;
      const hasLeft = completion !== "due" || sayComplete();
      const answer = hasLeft ? await ask(fileId) : "lost";
      // A receiver who has the file proves as much as the server does.
      if (answer === "stored" || wasReceived(fileId)) return true;
      // HTTP has confirmed every byte, so a server that leaves the question unanswered has the file too.
      if (answer === "silence" && ++silences === MAX_SILENCES && !link) return true;
      completion = completionAfter(answer, completion);
      if (answer === "busy") await sleep(policy.maxDelayMs);
      else if (completion !== "due" && answer !== "lost") await sleep(retryDelayMs(attempts++, policy));
    }
    return wasReceived(fileId);
  }

  return { complete, ask, takeAnswer };
}
