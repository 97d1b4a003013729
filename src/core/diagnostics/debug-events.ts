/** What the debug monitor publishes while diagnostics are on. */
export interface DebugSink {
  push(kind: string, data?: unknown): void;
  pushError(kind: string, error: unknown, extra?: unknown): void;
}

declare global {
  var __tolvira_debug_monitor: DebugSink | undefined;
}

/** Records an event with a dotted name such as "file.get.enqueue.skip"; does nothing while diagnostics are off. */
export function pushDebugEvent(kind: string, data?: unknown): void {
  globalThis.__tolvira_debug_monitor?.push(kind, data);
}

export function pushDebugError(kind: string, error: unknown, extra?: unknown): void {
  globalThis.__tolvira_debug_monitor?.pushError(kind, error, extra);
}
