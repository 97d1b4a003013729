export type SyncSource = "empty" | "cache" | "server";

interface SyncBase {
  loaded: boolean;
  source: SyncSource;
  /** Milliseconds since the epoch, as are the other stamps of these records. */
  lastServerAt: number | null;
}

/** Where a slice of the state came from. */
export interface SyncStatus extends SyncBase {
  /** The slice came from the device and the server has not confirmed it yet. */
  reconcilePending: boolean;
  lastLocalAt: number | null;
}

export interface DeliverySync {
  drafts: SyncStatus;
  fileTransfers: SyncStatus;
  outbox: SyncStatus;
}

export interface RosterSync extends SyncBase {
  reconcilePending: boolean;
  lastPresenceAt: number | null;
}

export interface ProfileSync extends SyncBase {
  avatarCheckedAt: number | null;
}

/** How much of one conversation's history is on hand. */
export interface HistorySyncRecord extends SyncBase {
  /** Only a preview or a stored copy is on hand, not yet confirmed by a full page. */
  previewOnly: boolean;
  /** The lowest loaded server id, from which older pages continue. */
  cursor: number | null;
  /** No message is missing from `cursor` up to this id. Lines above it may have gaps between them. */
  contiguousTo: number | null;
  /** Null while it is unknown whether the server has older messages. */
  hasMore: boolean | null;
  loading: boolean;
  /** Placeholder rows to show while loading, 0 to 12. */
  loadingSlots: number;
  /** First line index of the virtual window. */
  virtualStart: number;
  /** The server may have newer messages: the lines came from the device, or the connection has dropped since. */
  reconcilePending: boolean;
}

const NEVER_SYNCED = { loaded: false, source: "empty", lastServerAt: null } as const;

export const EMPTY_SYNC_STATUS: SyncStatus = { ...NEVER_SYNCED, reconcilePending: false, lastLocalAt: null };

export const EMPTY_ROSTER_SYNC: RosterSync = { ...NEVER_SYNCED, reconcilePending: false, lastPresenceAt: null };

export const EMPTY_DELIVERY_SYNC: DeliverySync = {
  drafts: EMPTY_SYNC_STATUS,
  fileTransfers: EMPTY_SYNC_STATUS,
  outbox: EMPTY_SYNC_STATUS,
};
