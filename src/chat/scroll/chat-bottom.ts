import { oncePerFrame } from "../../core/async/next-frame";
import { setHidden, setText } from "../../core/dom/reconcile";
import type { AppLayout } from "../../core/layout/app-layout";
import type { AppState } from "../../core/model/app-state";
import { dmKey } from "../../core/model/chat-target";
import { findFriend } from "../../core/model/state/account/contacts";
import type { Store } from "../../core/store";
import { countRoomUnread } from "../room-unread";
import { isChatAtEnd, isNearBottom, setStickyBottom, shouldStickToBottom, stickToBottom } from "./sticky-bottom";
import { getShownChatKey } from "./viewport-runtime";

const MAX_BADGE_COUNT = 999;

interface ChatBottomOptions {
  store: Store;
  layout: Pick<AppLayout, "chatHost" | "chatJump" | "chatJumpBadge">;
}

function unreadBadgeText(state: AppState, key: string): string {
  const peer = state.selected && key === dmKey(state.selected.id) ? state.selected.id : null;
  const count = peer ? (findFriend(state, peer)?.unread ?? 0) : countRoomUnread(key, state);
  if (count > MAX_BADGE_COUNT) return `${MAX_BADGE_COUNT}+`;
  return count > 0 ? String(count) : "";
}

/** The end of the open chat: gluing the view to it, and the button that leads there. */
export function createChatBottom({ store, layout }: ChatBottomOptions) {
  const { chatHost, chatJump, chatJumpBadge } = layout;

  const jumpButtonUpdate = oncePerFrame(() => {
    const key = getShownChatKey(chatHost);
    setHidden(chatJump, !key || isNearBottom(chatHost));
    refreshJumpBadge();
  });

  /** A hidden count is left as it is: that of a message read at once would cost the browser two more frames. */
  function refreshJumpBadge(): void {
    if (chatJump.classList.contains("hidden")) return;
    const badge = unreadBadgeText(store.get(), getShownChatKey(chatHost));
    setText(chatJumpBadge, badge);
    setHidden(chatJumpBadge, !badge);
  }

  function scrollChatToBottom(key: string): void {
    if (!key) return;
    setStickyBottom(chatHost, key, true);

    function glue(): void {
      if (getShownChatKey(chatHost) === key && shouldStickToBottom(chatHost, key)) stickToBottom(chatHost, key);
    }

    // Once when the running pass has drawn everything, and again when the browser has laid it out.
    queueMicrotask(glue);
    requestAnimationFrame(glue);
    jumpButtonUpdate.schedule();
  }

  return {
    scrollChatToBottom,
    refreshJumpBadge,
    scheduleChatJumpVisibility: jumpButtonUpdate.schedule,
    isChatAtEnd: (key: string) => isChatAtEnd(chatHost, key),
  };
}

export type ChatBottom = ReturnType<typeof createChatBottom>;
