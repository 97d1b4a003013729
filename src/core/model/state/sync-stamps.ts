import type { SyncSource, SyncStatus } from "../sync-status";

export interface SourceOptions {
  source?: SyncSource;
  /** By default a slice waits for the server's confirmation exactly when it came from the cache. */
  reconcilePending?: boolean;
}

export function stampFromSource(
  status: SyncStatus,
  { source = "server", reconcilePending = source === "cache" }: SourceOptions = {},
): SyncStatus {
  const stamp = source === "server" ? "lastServerAt" : "lastLocalAt";
  return { ...status, loaded: true, source, reconcilePending, [stamp]: Date.now() };
}

export function stampLocalChange(status: SyncStatus): SyncStatus {
  return { ...status, loaded: true, source: status.loaded ? status.source : "server", lastLocalAt: Date.now() };
}
