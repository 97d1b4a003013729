/** Sends new events in batches, and the whole report now and then. The outcome of an upload is never queued itself. */
import { createDebouncer } from "../../../core/async/debounce";
import { sleep } from "../../../core/async/sleep";
import { clamp } from "../../../core/numbers";
import { asRecord, asText } from "../../../core/readers";
import type { Store } from "../../../core/store";
import type { DebugEvent, EventRing } from "../event-ring";
import { buildReport, describeClient } from "./debug-report";
import type { DebugUploadConfig } from "./upload-config";

/**
 * Beyond this length the oldest events are dropped. A full queue takes 14 requests to empty, 13 of
 * 120 events and one of 40.
 */
const QUEUE_LENGTH = 1600;
const BATCH_LENGTH = 120;
/** Browsers refuse keep-alive requests beyond 64 KiB in all, and a batch and a report may be out together. */
const KEEPALIVE_MAX_BYTES = 30_000;
/**
 * Goes with each entry that `upload` writes to the ring. If those entries were queued too, each
 * batch would leave an event behind that calls for the next batch, without end.
 */
const UNQUEUED = { trackEventUpload: false };

interface DebugUploadsOptions {
  config: DebugUploadConfig;
  store: Store;
  ring: EventRing;
  refreshPanel: () => void;
}

/**
 * An interval of 40,000 ms gives a wait of 5000. One of 4000 would give 500 and is raised to 1000,
 * and one of 100,000 would give 12,500 and is cut to 8000.
 */
const eventFlushDelayMs = ({ intervalMs }: DebugUploadConfig) => clamp(Math.round(intervalMs / 8), 1000, 8000);
const reportDelayMs = ({ intervalMs }: DebugUploadConfig) => clamp(Math.round(intervalMs / 4), 5000, 30_000);

function postJson(endpoint: string, token: string, content: object): Promise<Response> {
  const body = JSON.stringify(content);
  // Spreading null adds nothing, so with an empty token the request carries neither of the two
  // token headers.
  const credentials = token ? { Authorization: `Bearer ${token}`, "X-Debug-Token": token } : null;
  const headers = { "Content-Type": "application/json", Accept: "application/json", ...credentials };
  // The blob gives the size in UTF-8 bytes, while the length of the string would count a Cyrillic
  // letter as one although it takes two. A body of 30,000 bytes or more is sent as an ordinary
  // request, which may not outlive the page.
  return fetch(endpoint, { method: "POST", headers, body, keepalive: new Blob([body]).size < KEEPALIVE_MAX_BYTES });
}

/** One waiting run of the task, which is told the reason of the call that started the wait. */
function delayedWithReason(task: (reason: string) => Promise<void>, delayMs: number) {
  let firstReason = "";
  const timer = createDebouncer(() => void task(firstReason), delayMs);

  function schedule(reason: string): void {
    // A call during the wait does not prolong it, so a steady stream of events cannot put the run
    // off. With a delay of 5000 ms, calls at 0 and at 4000 lead to one run at 5000.
    if (timer.isPending()) return;
    firstReason = reason;
    timer.schedule();
  }

  return { schedule, cancel: timer.cancel };
}

export function createDebugUploads({ config, store, ring, refreshPanel }: DebugUploadsOptions) {
  // Both switches must be on. The queue, the scheduled report and the direct report each check
  // this for themselves.
  const allowed = config.enabled && config.autoUpload;
  const scheduleDebugEventFlush = delayedWithReason(flushDebugEvents, eventFlushDelayMs(config)).schedule;
  const nextReport = delayedWithReason(uploadDebugReport, reportDelayMs(config));
  // Each channel has its own `inFlight` flag, so a batch may overlap with a report, but never with
  // another batch.
  const channels = {
    event: { endpoint: config.eventEndpoint, token: config.eventToken, inFlight: false },
    report: { endpoint: config.endpoint, token: config.token, inFlight: false },
  };
  let queue: DebugEvent[] = [];

  /** Answers whether the server took it. */
  async function upload(channel: keyof typeof channels, reason: string, content: object, count?: number) {
    const { endpoint, token } = channels[channel];
    // `fetch` rejects only when no response came at all. The handler then returns nothing, which
    // the check below turns into false. An HTTP error status still arrives as a response.
    const response = await postJson(endpoint, token, { reason, ...content }).catch((error: unknown) => {
      if (channel === "report") ring.push("report.upload.error", { endpoint, reason }, UNQUEUED);
      ring.pushError(`${channel}.upload.error`, error, { endpoint, reason }, UNQUEUED);
    });
    if (!response) return false;
    const { ok, status } = response;
    // A body that is not JSON does not make the upload fail, since the status alone decides that.
    // The answer only supplies the path for the log entry.
    const answer = asRecord(await response.json().catch(() => null));
    if (ok) ring.push(`${channel}.upload.ok`, { status, reason, path: asText(answer.path) || null, count }, UNQUEUED);
    else ring.push(`${channel}.upload.fail`, { status, endpoint, reason }, UNQUEUED);
    return ok;
  }

  function queueEvent(event: DebugEvent): void {
    if (!allowed) return;
    // `push` returns the new length, so the 1601st event pushes out the oldest one.
    if (queue.push(event) > QUEUE_LENGTH) queue.shift();
    scheduleDebugEventFlush("monitor_event");
  }

  async function flushDebugEvents(reason: string): Promise<void> {
    // Nothing is lost by returning here during an upload: the flush that is under way schedules
    // another one if events remain.
    if (channels.event.inFlight || queue.length === 0) return;
    // Set before the first await, so that a second flush that starts during the sleep stops at the
    // check above.
    channels.event.inFlight = true;
    // Whatever else is due at this moment runs first, and its events join the batch.
    await sleep(0);
    // The batch leaves the queue before it is sent, so events that arrive during the upload
    // collect behind it and are not sent twice.
    const events = queue.splice(0, BATCH_LENGTH);
    const batch = { kind: "debug.event.batch", ...describeClient(store.get(), ring), events };
    // A refused batch goes back to the front, which keeps the events in order. If 1550 others have
    // gathered by then, the total of 1670 is cut to 1600 and the 70 oldest of the batch are lost.
    if (!(await upload("event", reason, batch, events.length))) queue = [...events, ...queue].slice(-QUEUE_LENGTH);
    channels.event.inFlight = false;
    refreshPanel();
    // What is left waits for a whole delay again, after a success as after a failure. Without new
    // arrivals, 300 events go out as 120, 120 and 60.
    if (queue.length > 0) scheduleDebugEventFlush("event_queue");
  }

  async function uploadDebugReport(reason: string): Promise<void> {
    // The function is also handed to callers directly, so it cannot rely on the check made when a
    // report is scheduled.
    if (!allowed || channels.report.inFlight) return;
    channels.report.inFlight = true;
    // State and ring are read when the upload runs, so a scheduled report shows the app after the
    // delay and not at the time of the request.
    await upload("report", reason, await buildReport(store.get(), ring));
    channels.report.inFlight = false;
    refreshPanel();
  }

  function scheduleDebugReportUpload(reason: string): void {
    if (allowed) nextReport.schedule(reason);
  }

  function dropQueue(): void {
    queue = [];
  }

  return { queueEvent, dropQueue, uploadDebugReport, scheduleDebugReportUpload, cancelReportUpload: nextReport.cancel };
}

export type DebugUploads = ReturnType<typeof createDebugUploads>;
