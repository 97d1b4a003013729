import { redactAddresses, serializeError } from "./debug-values";

const RING_LENGTH = 2600;

export interface DebugEvent {
  ts: number;
  kind: string;
  data?: unknown;
}

interface PushOptions {
  /** False keeps the event out of the upload queue. */
  trackEventUpload?: boolean;
}

/** The latest events. Each one that may be uploaded is also handed to `offerForUpload`. */
export function createEventRing(offerForUpload: (event: DebugEvent) => void) {
  const startedAt = Date.now();
  let events: DebugEvent[] = [];
  let errorCount = 0;

  function push(name: string, data?: unknown, { trackEventUpload = true }: PushOptions = {}): void {
    const kind = name.trim();
    if (!kind) return;
    const event = { ts: Date.now(), kind, ...(data !== undefined && { data: redactAddresses(data) }) };
    if (events.push(event) > RING_LENGTH) events.shift();
    if (trackEventUpload) offerForUpload(event);
  }

  function pushError(kind: string, error: unknown, extra?: unknown, options?: PushOptions): void {
    errorCount += 1;
    push(kind, { err: serializeError(error), ...(extra !== undefined && { extra }) }, options);
  }

  function clear(): void {
    events = [];
    errorCount = 0;
  }

  return { startedAt, push, pushError, clear, dump: () => [...events], getErrorCount: () => errorCount };
}

export type EventRing = ReturnType<typeof createEventRing>;
