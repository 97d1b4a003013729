import { sleep } from "../../../core/async/sleep";
import { asInteger, asRecord, asText } from "../../../core/readers";
import { KIB, MINUTE_MS } from "../../../core/units";
import { canStillBeRead, FILE_UNREADABLE } from "../../attach/chosen-files";
import { authorizeFileUrl } from "../http/file-urls";
import { parseRetryAfterSeconds } from "../http/response-headers";
import { fetchUnlessStalled } from "../http/stall-limit";
import {
  isRetryableUploadError,
  isServerBusy,
  isServerError,
  parseRetryAfterMs,
  retryDelayMs,
  retryPolicyFor,
} from "../retry-policy";
import type { FileUploadJob } from "./upload-job";

const HTTP_UPLOAD_CHUNK_BYTES = 256 * KIB;
/** `fetch` tells nothing of how far a body has got, so a piece gets time enough for the slowest of networks. */
const PIECE_LIMIT_MS = 2 * MINUTE_MS;

export interface HttpUploadFailure {
  reason: string;
  /** The status of the last answer of any kind. */
  httpStatus: number | null;
  /** Whether HTTP itself seems broken, and the socket can go on from where the server is known to stand. */
  canFallBack: boolean;
}

interface TusUploadOptions {
  onProgress: () => void;
  /** Asked before giving up: waits while there is no connection at all, and answers whether there was none. */
  waitForConnection: () => Promise<boolean>;
}

/** A piece that did not get through. */
interface Setback {
  reason: string;
  /** Set when the server answered. The same piece can then be sent again, unless the server turns out to have it. */
  resend?: { retryAfterMs: number };
}

/**
 * Sends the rest of the file by the tus protocol, moving `job.bytesSent` along.
 * Answers null when the server has every byte or the job was aborted.
 */
export async function sendTusPieces(
  job: FileUploadJob,
  uploadUrl: string,
  { onProgress, waitForConnection }: TusUploadOptions,
): Promise<HttpUploadFailure | null> {
  const { file } = job;
  const { url, headers: authorization } = authorizeFileUrl(uploadUrl);
  const headers = { ...authorization, "Tus-Resumable": "1.0.0" };
  const policy = retryPolicyFor("file_upload_http");
  let httpStatus: number | null = null;
  /** False while the server may have stored a part of a piece and has not said since where it stands. */
  let isOffsetKnown = true;
  /** Whether the server has ever told over HTTP that it has the file. */
  let isServed = false;

  async function request(init: RequestInit): Promise<Response | Setback> {
    try {
      const response = await fetchUnlessStalled(url, init, init.body ? PIECE_LIMIT_MS : undefined);
      httpStatus = response.status;
      return response;
    } catch (error) {
      return {
        reason: asText(asRecord(error).message) || (httpStatus ? `upload_http_${httpStatus}` : "upload_http_failed"),
      };
    }
  }

  function statedOffset(response: Response): number | null {
    isServed ||= response.ok;
    const offset = asInteger(response.headers.get("Upload-Offset"));
    if (offset === null || offset < 0) return null;
    isOffsetKnown = true;
    return Math.min(offset, file.size);
  }

  /** While the server is away, as at a restart, it is only asked. The pieces would be sent in vain. */
  async function queryOffset(): Promise<number | null> {
    const patientUntil = Date.now() + MINUTE_MS;
    for (let tries = 0; ; tries++) {
      const answer = await request({ method: "HEAD", headers, cache: "no-store" });
      if ("reason" in answer) return null;
      const isAway = isServerError(answer.status);
      // A server that refuses the question, and has never served the file, has stored nothing of it.
      isOffsetKnown ||= !isServed && !isAway && !answer.ok;
      if (job.aborted || tries === policy.maxRetries || !isAway) return statedOffset(answer);
      // A minute in all. A file that would have to wait for longer goes through the socket.
      const askedMs = parseRetryAfterSeconds(answer.headers.get("Retry-After"));
      await sleep(retryDelayMs(tries, policy, { retryAfterMs: Math.min(askedMs, patientUntil - Date.now()) }));
    }
  }

  /** An answer that leads no further is a failure, or the same piece would be sent for ever. */
  function moveTo(offset: number | null): Setback | null {
    if (offset === null) return { reason: "upload_offset_conflict" };
    const isFurther = offset > job.bytesSent;
    job.bytesSent = offset;
    return isFurther ? null : { reason: "upload_offset_conflict", resend: { retryAfterMs: 0 } };
  }

  async function patchPiece(): Promise<Setback | null> {
    // The server is away, and the socket can go on from where it is known to stand.
    if (isOffsetKnown && isServerError(httpStatus)) return { reason: `upload_http_${httpStatus}` };
    const offset = job.bytesSent;
    // A slice is read from the disk by the browser itself and never enters the page's heap.
    const piece = file.slice(offset, offset + HTTP_UPLOAD_CHUNK_BYTES);
    const answer = await request({
      method: "PATCH",
      headers: {
        ...headers,
        "Upload-Offset": String(offset),
        "Content-Type": "application/offset+octet-stream",
      },
      body: piece,
    });
    if ("reason" in answer) {
      isOffsetKnown = false;
      return answer;
    }

    const { ok, status } = answer;
    // With a conflict, the server says that it stands elsewhere, but need not say where. And a proxy may report an error
    // although the server has stored the piece.
    isOffsetKnown = ok || (isOffsetKnown && status !== 409 && !isServerError(status));
    if (ok) return moveTo(Math.max(offset, statedOffset(answer) ?? offset + piece.size));
    if (status === 409) return moveTo(statedOffset(answer) ?? (await queryOffset()));
    const reason = `upload_http_${status}`;
    if (isServerBusy(status))
      return { reason, resend: { retryAfterMs: parseRetryAfterMs(answer.headers.get("Retry-After")) } };
    return isServerError(status) ? { reason, resend: { retryAfterMs: 0 } } : { reason };
  }

  moveTo(await queryOffset());
  let attempts = 0;
  let furthest = job.bytesSent;
  while (!job.aborted && job.bytesSent < file.size) {
    const setback = await patchPiece();
    if (job.aborted) break;
    // Any progress counts: a link can break off within every piece. But it must lead further than ever before, or a
    // server that keeps losing what it has stored would be tried for ever.
    if (job.bytesSent > furthest) {
      furthest = job.bytesSent;
      attempts = 0;
    }
    if (!setback) {
      onProgress();
      continue;
    }
    const { reason, resend } = setback;
    const isBroken = isRetryableUploadError(reason, httpStatus);
    if (attempts >= policy.maxRetries || (!resend && isOffsetKnown && isBroken)) {
      if (!isOffsetKnown) moveTo(await queryOffset());
      if (!(await waitForConnection())) {
        // Not judged any earlier: a network drive goes with the network, and may come back later than the server.
        if (await canStillBeRead(file.slice(job.bytesSent)))
          return { reason, httpStatus, canFallBack: isOffsetKnown && isBroken };
        return { reason: FILE_UNREADABLE, httpStatus, canFallBack: false };
      }
      attempts = 0;
    } else if (resend) await sleep(retryDelayMs(attempts++, policy, resend));
    else await sleep(retryDelayMs(++attempts, policy));
    // The server may have stored a part of the piece. It is asked after the pause, since the network would mostly still
    // be away before it.
    if (!resend || !isOffsetKnown) moveTo(await queryOffset());
  }
  return null;
}
