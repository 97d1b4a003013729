import type { AppState } from "../../core/model/app-state";
import type { ChatView } from "../chat-view";
import { computeUnreadDivider } from "../lines/unread-divider";
import { getChatHistoryViewportRuntime } from "./viewport-runtime";

/**
 * Pins the unread divider to its message, so that it stays while the read mark moves on. A preview, a stored
 * copy or the lines from before a drop may lack that message, and opening a chat already counts as reading it: until
 * the server has answered, nothing is pinned and the counts from before the opening are used.
 */
export function createUnreadDividerPlacer(host: Element) {
  const runtime = getChatHistoryViewportRuntime(host);
  let atOpening: Pick<AppState, "friends" | "lastRead"> | null = null;

  return function placeUnreadDivider(view: ChatView, virtualStart: number) {
    const { state, key, target, msgs, searchActive, history } = view;
    const { unreadAnchors, unreadClearArmed, drawn } = runtime;
    if (drawn?.key !== key) {
      unreadAnchors.delete(key);
      unreadClearArmed.delete(key);
      atOpening = { friends: state.friends, lastRead: state.lastRead };
    }
    const divider = computeUnreadDivider({
      msgs,
      searchActive,
      virtualStart,
      selected: target,
      friends: atOpening?.friends ?? state.friends,
      lastRead: atOpening?.lastRead[key] ?? state.lastRead[key],
      savedAnchor: unreadAnchors.get(key),
    });
    if (history.loaded && !history.previewOnly && !history.reconcilePending) {
      atOpening = null;
      if (divider.anchor?.msgKey) unreadAnchors.set(key, divider.anchor);
    }
    return divider;
  };
}
