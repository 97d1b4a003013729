import type { AppState } from "../../core/model/app-state";
import type { ByChat } from "../../core/model/chat-target";
import type { HistorySyncRecord } from "../../core/model/sync-status";
import { clamp } from "../../core/numbers";
import { asPositiveInteger } from "../../core/readers";
import { hasSameFields, withEntries, withoutEntry } from "../../core/records";

const MAX_LOADING_SLOTS = 12;

/** Fills in what is missing and keeps the numbers whole and within their bounds. */
export function normalizeHistorySync(partial: Partial<HistorySyncRecord> = {}): HistorySyncRecord {
  const { loaded = false, previewOnly = false, hasMore = null, loading = false } = partial;
  const source = partial.source ?? (previewOnly ? "cache" : loaded ? "server" : "empty");
  return {
    loaded,
    previewOnly,
    cursor: asPositiveInteger(partial.cursor),
    contiguousTo: asPositiveInteger(partial.contiguousTo),
    hasMore,
    loading,
    // The placeholders above the chat vanish in the same update that brings the older messages. If they went first, the
    // lines below would jump up for a moment.
    loadingSlots: loading ? clamp(asPositiveInteger(partial.loadingSlots) ?? 0, 0, MAX_LOADING_SLOTS) : 0,
    virtualStart: asPositiveInteger(partial.virtualStart) ?? 0,
    source,
    reconcilePending: partial.reconcilePending ?? (source === "cache" && (loaded || previewOnly)),
    lastServerAt: asPositiveInteger(partial.lastServerAt),
  };
}

function mirroredFields(state: AppState, key: string): Partial<HistorySyncRecord> {
  return {
    loaded: state.historyLoaded[key],
    previewOnly: state.historyPreviewOnly[key],
    cursor: state.historyCursor[key],
    hasMore: state.historyHasMore[key],
    loading: state.historyLoading[key],
    loadingSlots: state.historyLoadingSlots[key],
    virtualStart: state.historyVirtualStart[key],
  };
}

/** Builds the record of a chat that has none yet from the maps that hold each field by chat. */
function deriveHistorySync(state: AppState, key: string): HistorySyncRecord {
  const fields = mirroredFields(state, key);
  return normalizeHistorySync({ ...fields, lastServerAt: fields.loaded && !fields.previewOnly ? Date.now() : null });
}

/**
 * What is known about the history of a chat. The state holds most of it twice: in the chat's record, and in a map for
 * each field, such as `historyLoaded`. If the two disagree, the maps are right.
 */
export function getHistorySync(state: AppState, key: string): HistorySyncRecord {
  const stored = state.historySync[key];
  return stored ? normalizeHistorySync({ ...stored, ...mirroredFields(state, key) }) : deriveHistorySync(state, key);
}

/**
 * Writes the records of these chats, and the same values into the maps for each field. A map in which nothing changes
 * stays the same object, so that nothing is drawn again for it.
 */
export function withHistorySyncs(state: AppState, records: ByChat<HistorySyncRecord>): AppState {
  const entries = Object.entries(records);

  function mirror<Value>(map: ByChat<Value>, read: (record: HistorySyncRecord) => NoInfer<Value> | undefined) {
    return withEntries(
      map,
      entries.map(([key, record]) => [key, read(record)]),
    );
  }

  const changed = entries.filter(([key, record]) => {
    const stored = state.historySync[key];
    return !stored || !hasSameFields(record, stored);
  });
  return {
    ...state,
    historySync: withEntries(state.historySync, changed),
    historyLoaded: mirror(state.historyLoaded, ({ loaded }) => loaded || undefined),
    historyPreviewOnly: mirror(state.historyPreviewOnly, ({ previewOnly }) => previewOnly || undefined),
    historyCursor: mirror(state.historyCursor, ({ cursor }) => cursor ?? undefined),
    historyHasMore: mirror(state.historyHasMore, ({ hasMore }) => hasMore ?? undefined),
    historyLoading: mirror(state.historyLoading, ({ loading }) => loading || undefined),
    historyLoadingSlots: mirror(state.historyLoadingSlots, ({ loadingSlots }) => loadingSlots || undefined),
    historyVirtualStart: mirror(state.historyVirtualStart, ({ virtualStart }) => virtualStart || undefined),
  };
}

export function patchHistorySync(state: AppState, key: string, patch: Partial<HistorySyncRecord>): AppState {
  if (!key) return state;
  return withHistorySyncs(state, { [key]: normalizeHistorySync({ ...getHistorySync(state, key), ...patch }) });
}

export function clearHistorySync(state: AppState, key: string): AppState {
  if (!key) return state;
  // A fresh record has no entry in any of the mirrors.
  const reset = patchHistorySync(state, key, normalizeHistorySync());
  return { ...reset, historySync: withoutEntry(state.historySync, key) };
}

/**
 * The records of chats that were restored from the device. They count as previews until the server has confirmed them.
 */
export function buildHistorySyncFromCache(
  loaded: ByChat<boolean>,
  cursors: ByChat<number>,
  hasMore: ByChat<boolean>,
): ByChat<HistorySyncRecord> {
  const recordOf = (key: string) =>
    normalizeHistorySync({
      loaded: loaded[key],
      cursor: cursors[key],
      hasMore: hasMore[key],
      previewOnly: Boolean(loaded[key] || asPositiveInteger(cursors[key])),
    });
  return Object.fromEntries(Object.keys({ ...loaded, ...cursors, ...hasMore }).map((key) => [key, recordOf(key)]));
}

/** Any chat may miss messages from now on, until the server has answered for it again. */
export function withAllHistoryPending(state: AppState): AppState {
  const current = Object.entries(state.historySync).filter(([, record]) => !record.reconcilePending);
  if (current.length === 0) return state;
  const pending = current.map(([key, record]) => [key, { ...record, reconcilePending: true }] as const);
  return { ...state, historySync: { ...state.historySync, ...Object.fromEntries(pending) } };
}
