import { deviceStorage } from "../platform/storage";

const DEBUG_KEY = "tolvira_debug";

/** What the debug monitor publishes while diagnostics are on. */
interface DebugSink {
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

export function parseDebugFlag(value: string | null): boolean {
  return /^(1|true|yes|on)$/i.test(value?.trim() ?? "");
}

function isDebugFlagInUrl(): boolean {
  return parseDebugFlag(new URLSearchParams(location.search).get("debug"));
}

function isDebugFlagStored(): boolean {
  return parseDebugFlag(deviceStorage.get(DEBUG_KEY));
}

export function isDebugFlagOn(): boolean {
  return isDebugFlagInUrl() || isDebugFlagStored();
}

export function persistDebugFlag(on: boolean): void {
  if (on) deviceStorage.set(DEBUG_KEY, "1");
  else deviceStorage.remove(DEBUG_KEY);
}
