import { sleep } from "../../../core/async/sleep";
import type { Send } from "../../../core/model/frames/gateway-message";
import { KIB } from "../../../core/units";
import type { AcceptedUploadJob } from "./upload-job";

const WS_FILE_CHUNK_BYTES = 64 * KIB;
/** The upload pauses while so much waits on the socket. Pings and chat messages have to queue behind it. */
const MAX_BUFFERED_BYTES = 256 * KIB;
const BUFFER_POLL_MS = 10;
/** Far below any engine's limit on the number of arguments. */
const BYTES_PER_CALL = 8 * KIB;

export interface SocketLink {
  send: Send;
  getBufferedAmount: () => number;
  /** False from the moment the connection was lost: chunks sent before that may never have arrived. */
  isUnbroken: () => boolean;
}

function toBase64(bytes: Uint8Array): string {
  let binary = "";
  for (let start = 0; start < bytes.length; start += BYTES_PER_CALL) {
    binary += String.fromCharCode(...bytes.subarray(start, start + BYTES_PER_CALL));
  }
  return btoa(binary);
}

/** Sends the rest of the file as numbered chunks. Answers whether all of them left on one connection. */
export async function sendSocketChunks(
  job: AcceptedUploadJob,
  link: SocketLink,
  onProgress: () => void,
): Promise<boolean> {
  const { file, fileId } = job;
  const mayGoOn = () => !job.aborted && link.isUnbroken();

  for (let seq = 0; job.bytesSent < file.size; seq++) {
    while (mayGoOn() && link.getBufferedAmount() > MAX_BUFFERED_BYTES) await sleep(BUFFER_POLL_MS);
    const piece = await file
      .slice(job.bytesSent, job.bytesSent + WS_FILE_CHUNK_BYTES)
      .arrayBuffer()
      .catch(() => null);
    if (!piece?.byteLength || !mayGoOn()) return false;
    if (!link.send({ type: "file_chunk", file_id: fileId, seq, data: toBase64(new Uint8Array(piece)) })) return false;
    job.bytesSent += piece.byteLength;
    onProgress();
  }
  return mayGoOn();
}
