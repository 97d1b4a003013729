import { withMembership } from "../../../core/lists";
import type { HistoryHitRef } from "../../../core/model/app-actions";
import { conversationKey } from "../../../core/model/chat-target";
import { type ChatMessage, findSameMessage } from "../../../core/model/message";
import type { SearchHit } from "../local/history-hits";
import type { ServerResultClass } from "../results/server-results";
import type { SearchState } from "../search-state";

export type SelectionKind = "history" | "server";

export interface LocatedHit extends HistoryHitRef {
  message: ChatMessage;
}

/** Where the hit's message stands in this state; null once it is gone. */
export function locateHit({ conversations }: SearchState, { target, message }: SearchHit): LocatedHit | null {
  const lines = conversations[conversationKey(target)] ?? [];
  const idx = findSameMessage(lines, message);
  const current = lines[idx];
  return current ? { target, idx, message: current } : null;
}

function isSameHit(a: SearchHit, b: SearchHit): boolean {
  return conversationKey(a.target) === conversationKey(b.target) && findSameMessage([b.message], a.message) === 0;
}

/** What the user has ticked, in the order of ticking: either messages or server results, never both. */
export function createSelection() {
  let kind: SelectionKind | null = null;
  let hits: SearchHit[] = [];
  let serverKeys: string[] = [];

  /** Starts afresh; null leaves selection mode. */
  function switchTo(next: SelectionKind | null): void {
    kind = next;
    hits = [];
    serverKeys = [];
  }

  function toggleHit(hit: SearchHit): void {
    const others = hits.filter((picked) => !isSameHit(picked, hit));
    hits = others.length < hits.length ? others : [...hits, hit];
  }

  function toggleServerHit({ key }: ServerResultClass): void {
    serverKeys = withMembership(serverKeys, key, !serverKeys.includes(key));
  }

  /** Server results that left the page are dropped; messages stay ticked across tabs and filters. */
  function keepWithin(offered: readonly SelectionKind[], shown: readonly ServerResultClass[]): void {
    if (kind && !offered.includes(kind)) switchTo(null);
    serverKeys = serverKeys.filter((key) => shown.some((hit) => hit.key === key));
  }

  function selectedHits(state: SearchState): LocatedHit[] | null {
    return kind === "history" ? hits.flatMap((hit) => locateHit(state, hit) ?? []) : null;
  }

  function selectedServerHits(shown: readonly ServerResultClass[]): ServerResultClass[] | null {
    return kind === "server" ? serverKeys.flatMap((key) => shown.find((hit) => hit.key === key) ?? []) : null;
  }

  return { kind: () => kind, switchTo, toggleHit, toggleServerHit, keepWithin, selectedHits, selectedServerHits };
}
