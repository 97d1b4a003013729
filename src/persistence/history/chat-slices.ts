import type { AppState } from "../../core/model/app-state";
import type { ByChat } from "../../core/model/chat-target";

const HISTORY_MAPS = [
  "conversations",
  "historySync",
  "historyLoaded",
  "historyPreviewOnly",
  "historyCursor",
  "historyHasMore",
  "historyLoading",
  "historyLoadingSlots",
  "historyVirtualStart",
] as const satisfies readonly (keyof AppState)[];

function mapHistory(change: (name: (typeof HISTORY_MAPS)[number]) => ByChat<unknown>) {
  return Object.fromEntries(HISTORY_MAPS.map((name) => [name, change(name)]));
}

function pick(map: ByChat<unknown>, keys: readonly string[]): ByChat<unknown> {
  return Object.fromEntries(keys.filter((key) => Object.hasOwn(map, key)).map((key) => [key, map[key]]));
}

function replace(map: ByChat<unknown>, keys: readonly string[], part: ByChat<unknown>): ByChat<unknown> {
  const next = { ...map };
  for (const key of keys) if (!Object.hasOwn(part, key)) delete next[key];
  return Object.assign(next, part);
}

/**
 * Changes the history of several chats. `update` gets a state that holds only these chats. Each of its steps copies all
 * maps that are kept by chat, and with thousands of chats in them the copying would take longer than the work itself.
 */
export function updateChats(state: AppState, keys: readonly string[], update: (part: AppState) => AppState): AppState {
  const part: AppState = { ...state, ...mapHistory((name) => pick(state[name], keys)) };
  const next = update(part);
  const mapOf = (name: (typeof HISTORY_MAPS)[number]) =>
    next[name] === part[name] ? state[name] : replace(state[name], keys, next[name]);
  return { ...next, ...mapHistory(mapOf) };
}
