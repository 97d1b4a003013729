import { sleep } from "../../../core/async/sleep";
import { asPositiveInteger, asText } from "../../../core/readers";
import { isServerBusy, isServerError, type RetryPolicy, retryDelayMs } from "../retry-policy";
import { authorizeFileUrl } from "./file-urls";
import { parseContentRange, parseRetryAfterSeconds } from "./response-headers";
import { fetchUnlessStalled, isStall, unlessStalled } from "./stall-limit";

const MAX_URL_REFRESHES = 2;
/** A link that needs longer than this for so many bytes has no room for two downloads. */
const SLOW_LINK = { bytes: 48_000, ms: 3000 };
/**
 * The socket must start the file again, so HTTP goes on wherever a connection brings more than this. Some networks silence
 * each connection after 16 KB, which costs half a minute every time, and leave the socket alone.
 */
const MIN_GAIN_BYTES = { broken: 8000, silent: 24_000 };

/** Internet Download Manager fetches documents, archives and sounds itself, and leaves the page an empty answer. */
export const TAKEN_OVER = "http_204";

type ResetReason = "range_not_satisfiable" | "range_ignored" | "range_mismatch";

/** Whatever a callback throws ends the download with that error. */
interface DownloadOptions {
  url: string;
  /** 0 when unknown. */
  expectedSize: number;
  policy: RetryPolicy;
  signal: AbortSignal;
  /** Asked before giving up: waits while there is no connection at all, and answers whether there was none. */
  waitForConnection: () => Promise<boolean>;
  /** Whether the socket could bring the file if this download gave up. */
  canFallBack: () => boolean;
  /** Asks for a new address after the server has refused the current one. */
  refreshUrl: () => Promise<string>;
  /** The bytes delivered so far are void: the file starts again. */
  onReset: (reason: ResetReason) => void;
  /** Whether something more urgent needs the link. If that is slow, this download then pauses. */
  mustGiveWay: () => boolean;
  onChunk: (bytes: Uint8Array<ArrayBuffer>) => void | Promise<void>;
  onProgress: (progress: { received: number; total: number | null }) => void;
}

interface ResumableDownloadResult {
  url: string;
  received: number;
  total: number | null;
  etag: string | null;
  mime: string | null;
}

/** Whether HTTP itself failed the download, as opposed to its caller or a cancellation. */
export function isDataPlaneFailure(error: unknown): boolean {
  // A TypeError is how `fetch` and its streams report a lost connection.
  if (error instanceof TypeError) return true;
  return error instanceof Error && /^(http_\d+|incomplete_body|range_not_satisfiable)$/.test(error.message);
}

function discardBody(body: Pick<ReadableStream, "cancel"> | null): void {
  // A stream that has broken refuses to be cancelled, and needs no cancelling.
  body?.cancel().catch(() => {});
}

/** Downloads one file, asking for the rest of it after every interruption. */
export async function resumableDownload(options: DownloadOptions): Promise<ResumableDownloadResult> {
  const { policy, signal } = options;
  let offset = 0;
  /** The validator of the bytes delivered so far. */
  let etag: string | null = null;
  let target = authorizeFileUrl(options.url);
  let total = options.expectedSize || null;
  let mime: string | null = null;
  let attempts = 0;
  let resets = 0;
  let refreshes = 0;

  function failIfCancelled(): void {
    if (signal.aborted) throw new Error("aborted");
  }

  /** Waits before the next request, or gives up with the failure. */
  async function backOff(failure: unknown, retryAfterMs = 0): Promise<false> {
    failIfCancelled();
    if (attempts < policy.maxRetries) await sleep(retryDelayMs(attempts++, policy, { retryAfterMs }), signal);
    else if (await options.waitForConnection()) attempts = 0;
    else throw failure;
    return false;
  }

  /**
   * Over a whole file, a connection can break and an address expire any number of times. If each connection brings only
   * a little, the socket is quicker.
   */
  function renewAttempts(): void {
    attempts = 0;
    refreshes = 0;
  }

  function reset(reason: ResetReason): void {
    if (offset === 0) return;
    // Starting the file again also renews the attempts. Without a limit of its own, a file that keeps changing on the
    // server would be downloaded for ever.
    if (++resets > policy.maxRetries) throw new Error("incomplete_body");
    offset = 0;
    etag = null;
    attempts = 0;
    options.onReset(reason);
  }

  function request(): Promise<Response> {
    const range = offset > 0 && { Range: `bytes=${offset}-`, ...(etag && { "If-Range": etag }) };
    return fetchUnlessStalled(target.url, { headers: { ...target.headers, ...range }, cache: "no-store", signal });
  }

  async function deliver(bytes: Uint8Array<ArrayBuffer>): Promise<void> {
    // Must be read before the receiver gets the bytes: it may hand their buffer to the worker, which empties it here.
    const length = bytes.byteLength;
    if (length === 0) return;
    await options.onChunk(bytes);
    offset += length;
    options.onProgress({ received: offset, total });
  }

  /** Without a strong validator, the file might start again. Near its end, a pause would gain little. */
  const canPause = () => etag?.startsWith('"') && resets === 0 && (total ?? 0) - offset > SLOW_LINK.bytes;

  async function pause(): Promise<false> {
    while (!signal.aborted && options.mustGiveWay()) await sleep(1000, signal);
    return false;
  }

  /** Answers whether the body was read to its end. */
  async function readBody(response: Response): Promise<boolean> {
    if (!response.body) {
      await deliver(new Uint8Array(await response.arrayBuffer()));
      return true;
    }
    const reader = response.body.getReader();
    let mark = { offset, at: Date.now() };
    try {
      for (;;) {
        const block = await unlessStalled(reader.read()).catch((error: unknown) => ({ error }));
        failIfCancelled();
        const hasBroken = "error" in block ? !isStall(block.error) : block.done;
        if (hasBroken && offset - mark.offset > MIN_GAIN_BYTES.broken) renewAttempts();
        if ("error" in block) return await backOff(block.error);
        if (block.done) return true;
        await deliver(block.value);
        const gained = offset - mark.offset;
        if (gained > MIN_GAIN_BYTES.silent || !options.canFallBack()) renewAttempts();
        if (gained > SLOW_LINK.bytes) mark = { offset, at: Date.now() };
        else if (Date.now() - mark.at > SLOW_LINK.ms && canPause() && options.mustGiveWay()) {
          discardBody(reader);
          return await pause();
        }
      }
    } finally {
      discardBody(reader);
    }
  }

  /** Takes in what the headers say, and answers whether the body continues the bytes already held. */
  function alignWith({ status, headers }: Response): boolean {
    etag = asText(headers.get("ETag")) || etag;
    mime = asText(headers.get("Content-Type")) || mime;
    if (status === 200) {
      reset("range_ignored");
      total = asPositiveInteger(headers.get("Content-Length")) ?? total;
    }
    const range = status === 206 ? parseContentRange(headers.get("Content-Range")) : null;
    if (!range) return true;
    total = range.size ?? total;
    if (range.start !== offset) reset("range_mismatch");
    return range.start === offset;
  }

  async function takeContent(response: Response): Promise<boolean> {
    if (!alignWith(response)) {
      discardBody(response.body);
      return backOff(new Error("range_not_satisfiable"));
    }
    if (!(await readBody(response))) return false;
    return total !== null && offset < total ? backOff(new Error("incomplete_body")) : true;
  }

  /** A range beyond the end means either that the file is already whole or that it has changed. */
  function takeRefusedRange({ headers }: Response): boolean {
    const size = parseContentRange(headers.get("Content-Range"))?.size ?? total;
    if (size === offset) {
      total = size;
      return true;
    }
    if (offset === 0) throw new Error("range_not_satisfiable");
    reset("range_not_satisfiable");
    return false;
  }

  async function takeRefusal(response: Response): Promise<boolean> {
    discardBody(response.body);
    const { status, headers } = response;
    const failure = new Error(`http_${status}`);
    if (status === 416) return takeRefusedRange(response);
    if (isServerBusy(status)) return backOff(failure, parseRetryAfterSeconds(headers.get("Retry-After")));
    if (isServerError(status)) return backOff(failure);
    if ((status !== 401 && status !== 403) || ++refreshes > MAX_URL_REFRESHES) throw failure;
    target = authorizeFileUrl(await options.refreshUrl());
    attempts = 0;
    return false;
  }

  /** An empty file may come as an empty answer, too. */
  const isTakenOver = ({ status }: Response) => status === 204 && offset === 0 && total !== null;

  /** One request; answers whether the file is whole. */
  async function runPass(): Promise<boolean> {
    if (!target.url) throw new Error("missing_url");
    failIfCancelled();
    const answer = await request().catch((error: unknown) => ({ error }));
    if ("error" in answer) return backOff(answer.error);
    return answer.ok && !isTakenOver(answer) ? takeContent(answer) : takeRefusal(answer);
  }

  if (typeof fetch !== "function") throw new Error("fetch_unavailable");
  let whole = false;
  while (!whole) whole = await runPass();
  return { url: target.url, received: offset, total, etag, mime };
}
