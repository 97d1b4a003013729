import { sleep } from "../../../core/async/sleep";
import type { Send } from "../../../core/model/frames/gateway-message";
import { isSignedInAndConnected } from "../../../core/model/state/account/online";
import type { DeviceCaps } from "../../../core/platform/device/device-caps";
import type { Store } from "../../../core/store";
import { waitForConnection } from "../http/connection-wait";
import { retryDelayMs, retryPolicyFor } from "../retry-policy";
import type { AcceptedUploadJob } from "./upload-job";

/** What is heard of the file: the server has it, does not have it, or said nothing before the connection or the time ended. */
type Answer = "stored" | "not_found" | "lost" | "silence";

export interface UploadCompletionOptions {
  store: Store;
  send: Send;
  deviceCaps: DeviceCaps;
}

/**
 * Tells the server that an upload is complete. It does not answer that, so the client asks for the file right
 * behind it, and the file's address is the proof that the upload has arrived.
 */
export function createUploadCompletion({ store, send, deviceCaps }: UploadCompletionOptions) {
  const policy = retryPolicyFor("file_not_found", deviceCaps);
  /** By file id. */
  const questions = new Map<string, (answer: Answer) => void>();

  async function ask(fileId: string): Promise<Answer> {
    let stopWatching = () => {};
    let timer: ReturnType<typeof setTimeout> | undefined;
    const answer = await new Promise<Answer>((resolve) => {
      questions.set(fileId, resolve);
      stopWatching = store.subscribe(() => !isSignedInAndConnected(store.get()) && resolve("lost"));
      timer = setTimeout(() => resolve("silence"), deviceCaps.fileGetTimeoutMs);
      send({ type: "file_get", file_id: fileId, transport: "http" });
    });
    clearTimeout(timer);
    stopWatching();
    questions.delete(fileId);
    return answer;
  }

  /** Answers whether a question was open. */
  function takeAnswer(fileId: string, answer: Answer): boolean {
    questions.get(fileId)?.(answer);
    return questions.has(fileId);
  }

  /** Answers whether the server has the whole file. */
  async function complete(job: AcceptedUploadJob): Promise<boolean> {
    const { fileId } = job;
    let isDue = true;
    let mayBeLost = false;
    let attempts = 0;
    while (attempts <= policy.maxRetries) {
      await waitForConnection(store);
      if (job.aborted) return false;
      if (isDue) isDue = !send({ type: "file_upload_complete", file_id: fileId });
      const answer = isDue ? "lost" : await ask(fileId);
      if (answer === "stored") return true;
      if (answer === "not_found" && mayBeLost) {
        // Said twice of a file that has arrived, it would be an error.
        isDue = true;
        mayBeLost = false;
        continue;
      }
      mayBeLost ||= answer === "lost";
      // After "not_found" on the same connection, the server is still busy with the file.
      await sleep(retryDelayMs(answer === "lost" ? 0 : attempts++, policy));
    }
    return false;
  }

  return { complete, takeAnswer };
}
