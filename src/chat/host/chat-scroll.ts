import type { AppLayout } from "../../core/layout/app-layout";
import { isPageHidden } from "../../core/platform/tab-probes";
import { recoverableModule } from "../../core/platform/updates/lazy-import-recovery";
import type { Store } from "../../core/store";
import { refreshShiftAnchor } from "../scroll/scroll-anchor";
import {
  followScroll,
  hasActiveStickyBottom,
  isNearBottom,
  isUserScrolling,
  setStickyBottom,
} from "../scroll/sticky-bottom";
import { CHAT_RENDERED_EVENT, getChatHistoryViewportRuntime, getShownChatKey } from "../scroll/viewport-runtime";
import type { ChatHostEventsOptions } from "./host-events";
import { createReadTracker, type ReadReports } from "./read-tracking";

interface ChatScrollOptions extends ReadReports {
  store: Store;
  layout: AppLayout;
  scheduleChatJumpVisibility: () => void;
  maybeAutoLoadMoreHistory: (scroll: { scrollTop: number; scrollingUp: boolean; lastUserScrollAt: number }) => void;
  maybeUpdateVirtualWindow: () => void;
  maybeAutoFillHistoryViewport: () => void;
  scheduleAutoFetchVisiblePreviews: () => void;
}

interface ScrollFacts {
  key: string;
  nearBottom: boolean;
  byUser: boolean;
}

/** The divider stays until the user has left the bottom by hand and then come back to it. */
function trackUnreadDivider(host: Element, { key, nearBottom, byUser }: ScrollFacts): void {
  const runtime = getChatHistoryViewportRuntime(host);
  const pin = runtime.unreadPin;
  if (pin?.key !== key) return;
  if (nearBottom && pin.mayGo) runtime.unreadPin = null;
  else if (!nearBottom && byUser) pin.mayGo = true;
}

function createChatHostDeferredBoot(options: ChatHostEventsOptions) {
  const boot = recoverableModule("chat_host_deferred", async () => {
    const events = await import("./host-events");
    events.installChatHostDeferredEvents(options);
    return events;
  });
  return { startDeferredBoot: boot.keepTrying };
}

/** Turns the scrolling of the open chat into bookkeeping; whatever is costly throttles itself. */
export function createChatScrollFeature(options: ChatScrollOptions) {
  const { chatHost } = options.layout;
  const { scheduleViewportReadUpdate, scheduleIfUnread } = createReadTracker(options.store, chatHost, options);
  const runtime = getChatHistoryViewportRuntime(chatHost);
  let lastScrollTop = 0;

  function onScroll(): void {
    const { scrollTop } = chatHost;
    const scrollingUp = scrollTop < lastScrollTop;
    lastScrollTop = scrollTop;
    const facts = {
      key: getShownChatKey(chatHost),
      nearBottom: isNearBottom(chatHost),
      byUser: isUserScrolling(chatHost),
    };
    if (facts.key) {
      trackUnreadDivider(chatHost, facts);
      if (followScroll(chatHost, facts.key, facts.byUser)) runtime.shiftAnchor = null;
      else refreshShiftAnchor(chatHost);
    }
    options.scheduleChatJumpVisibility();
    options.maybeAutoLoadMoreHistory({ scrollTop, scrollingUp, lastUserScrollAt: runtime.userScrolledAt });
    options.maybeUpdateVirtualWindow();
    scheduleViewportReadUpdate();
    options.scheduleAutoFetchVisiblePreviews();
  }

  function onRendered(): void {
    scheduleIfUnread();
    options.scheduleAutoFetchVisiblePreviews();
    // Filling writes the store, which must wait until the pass that is drawing has ended.
    queueMicrotask(options.maybeAutoFillHistoryViewport);
  }

  function markUserChatScroll({ type, target }: Event): void {
    runtime.userScrolledAt = Date.now();
    runtime.jumpedTo = null;
    const key = getShownChatKey(chatHost);
    if (hasActiveStickyBottom(chatHost, key) && !isNearBottom(chatHost)) setStickyBottom(chatHost, key, false);
    // No scroll event comes from the very top, where a slow drag of the scroll bar can end without older messages. A press
    // on a message there asks for none, since they would hold up the photo that it may open.
    const isPress = target !== chatHost && (type === "pointerdown" || type === "touchstart");
    const { scrollTop } = chatHost;
    if (isPress || scrollTop > 0 || isNearBottom(chatHost)) return;
    options.maybeAutoLoadMoreHistory({ scrollTop, scrollingUp: true, lastUserScrollAt: runtime.userScrolledAt });
  }

  /** Nobody reads in a hidden page. If its chat is read all the same, another tab did that, and the divider moves on. */
  function followReadingElsewhere(): void {
    if (!isPageHidden()) return;
    runtime.unreadPin = null;
    runtime.windowRequest = { key: getShownChatKey(chatHost) };
    options.store.notify();
  }

  function install(): void {
    chatHost.addEventListener("scroll", onScroll, { passive: true });
    chatHost.addEventListener(CHAT_RENDERED_EVENT, onRendered);
    // What arrived while nobody looked at the page is read as soon as somebody does.
    document.addEventListener("visibilitychange", scheduleIfUnread);
    options.store.watch(({ lastRead }) => [lastRead[getShownChatKey(chatHost)]], followReadingElsewhere);
    createChatHostDeferredBoot({ ...options, scheduleViewportReadUpdate, markUserChatScroll }).startDeferredBoot();
  }

  return { install };
}
