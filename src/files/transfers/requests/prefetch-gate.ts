import type { AppState } from "../../../core/model/app-state";
import type { DeviceCaps } from "../../../core/platform/device/device-caps";
import { isPageHidden } from "../../../core/platform/tab-probes";

type PrefetchCaps = Pick<DeviceCaps, "prefetchAllowed">;

export type FilePriority = "high" | "prefetch";

export interface FileRequest {
  priority: FilePriority;
  /** Made by the client for a preview: it writes no status line and saves nothing. */
  silent: boolean;
}

/** Why the request may not be queued, or null. */
export function fileGetEnqueueGate(state: AppState, caps: PrefetchCaps, { priority, silent }: FileRequest) {
  if (priority !== "prefetch") return null;
  if (!caps.prefetchAllowed || isPageHidden()) return "prefetch_blocked";
  return silent && !state.netLeader ? "not_leader" : null;
}

export function canBackgroundPrefetch(state: AppState, caps: PrefetchCaps, { requireLeader = false } = {}): boolean {
  return state.authed && caps.prefetchAllowed && !isPageHidden() && (state.netLeader || !requireLeader);
}
