import type { AppState } from "../../core/model/app-state";
import { isPageHidden } from "../../core/platform/tab-probes";
import type { ChatView } from "../chat-view";
import { computeUnreadDivider, NO_DIVIDER, type UnreadDivider } from "../lines/unread-divider";
import { getChatHistoryViewportRuntime } from "./viewport-runtime";

/**
 * Pins the unread divider to its message, so that it stays while the read mark moves on. A preview, a stored
 * copy or the lines from before a drop may lack that message, and opening a chat already counts as reading it: until
 * the server has answered, nothing is pinned and the counts from before the opening or the drop are used.
 */
export function createUnreadDividerPlacer(host: Element) {
  const runtime = getChatHistoryViewportRuntime(host);
  let countsBefore: Pick<AppState, "friends" | "lastRead"> | null = null;

  return function placeUnreadDivider(view: ChatView, virtualStart: number, atEnd: boolean): UnreadDivider {
    const { state, key, target, msgs, searchActive, history } = view;
    const { friends, lastRead } = state;
    const isComplete = history.loaded && !history.previewOnly && !history.reconcilePending;
    if (runtime.drawn?.key !== key) countsBefore = { friends, lastRead };
    else if (!isComplete) countsBefore ??= { friends, lastRead };

    if (runtime.unreadPin?.key !== key) runtime.unreadPin = null;
    const pin = runtime.unreadPin;
    // What arrives under the reader's eyes is no news that a divider would have to point out.
    const isWatched = !countsBefore && atEnd && !view.covered && !isPageHidden();
    if (isWatched && !pin) return NO_DIVIDER;

    const divider = computeUnreadDivider({
      msgs,
      searchActive,
      virtualStart,
      selected: target,
      friends: countsBefore?.friends ?? [],
      lastRead: (countsBefore?.lastRead ?? lastRead)[key],
      savedAnchor: pin?.anchor,
    });
    if (isWatched && pin) divider.unreadCount = pin.count;
    if (!isComplete) return divider;
    countsBefore = null;
    if (divider.anchor?.msgKey) {
      runtime.unreadPin = { key, anchor: divider.anchor, count: divider.unreadCount, mayGo: pin?.mayGo ?? false };
    }
    return divider;
  };
}
