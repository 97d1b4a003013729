/**
 * Owns whether the reader is at the end of the chat. Which question to ask:
 * - `isChatAtEnd`: does the reader follow the newest message? A new line or a picture may just have pushed it away.
 * - `isNearBottom`: is the end in view right now, whatever the reader did? It decides about the button that leads there.
 * - `shouldStickToBottom`: is the view still to be glued to the end, when it had been before?
 * - `hasActiveStickyBottom`: was it glued when last recorded? The only one that reads no layout.
 */
import { getChatHistoryViewportRuntime, getShownChatKey } from "./viewport-runtime";

const BOTTOM_MARGIN_PX = 24;
const USER_SCROLL_MS = 2000;

export function getMaxScrollTop(host: Element): number {
  return Math.max(0, host.scrollHeight - host.clientHeight);
}

/**
 * Whether the lines have got another width since the reader's place was taken. The browser may have pulled the view to
 * their new end, which is no scrolling by the reader. Their place is put back before the next paint.
 */
export function isRewrapped(host: Element): boolean {
  const { shiftAnchor } = getChatHistoryViewportRuntime(host);
  return shiftAnchor !== null && shiftAnchor.width !== host.clientWidth;
}

export function isNearBottom(host: Element): boolean {
  return !isRewrapped(host) && host.scrollTop >= getMaxScrollTop(host) - BOTTOM_MARGIN_PX;
}

/** Records, at the present position, that the view is glued to the bottom or that it is not. */
export function setStickyBottom(host: Element, key: string, active: boolean): void {
  const { innerWidth: width, innerHeight: height } = window;
  const scrollTop = Math.max(0, host.scrollTop);
  getChatHistoryViewportRuntime(host).stickyBottom = { key, active, scrollTop, width, height, hasLeft: false };
}

export function hasActiveStickyBottom(host: Element, key: string): boolean {
  const sticky = getChatHistoryViewportRuntime(host).stickyBottom;
  return sticky?.key === key && sticky.active;
}

/** Whether the window has another size than when the place was recorded. The browser may then have moved the view. */
function isWindowResized(host: Element): boolean {
  const sticky = getChatHistoryViewportRuntime(host).stickyBottom;
  return innerWidth !== sticky?.width || innerHeight !== sticky.height;
}

/**
 * Whether the view stands where the app has put it, to keep a line or the end in its place. This tells the app's own scroll
 * events from the reader's. It must be asked while they are captured: the new place is noted after that.
 */
export function isWherePut(host: Element): boolean {
  const { stickyBottom, shiftAnchor } = getChatHistoryViewportRuntime(host);
  return (stickyBottom?.active ? stickyBottom : shiftAnchor)?.scrollTop === host.scrollTop;
}

export function isUserScrolling(host: Element): boolean {
  return Date.now() - getChatHistoryViewportRuntime(host).userScrolledAt < USER_SCROLL_MS;
}

/** Whether the view is still where it was glued, however much has grown below it since. */
function isWhereGlued(host: Element, key: string): boolean {
  const sticky = getChatHistoryViewportRuntime(host).stickyBottom;
  if (sticky?.key !== key || !sticky.active) return false;
  return Math.abs(host.scrollTop - sticky.scrollTop) <= BOTTOM_MARGIN_PX;
}

/**
 * A view that has moved counts as glued, too, when it was the browser that moved it: it does so while the page takes a
 * new size, and before any scroll event tells of it.
 */
export function shouldStickToBottom(host: HTMLElement, key = getShownChatKey(host)): boolean {
  if (isWhereGlued(host, key)) return true;
  const hasStayed = getChatHistoryViewportRuntime(host).stickyBottom?.hasLeft === false;
  return hasStayed && hasActiveStickyBottom(host, key) && (isWindowResized(host) || !isUserScrolling(host));
}

export function isChatAtEnd(host: HTMLElement, key: string): boolean {
  return shouldStickToBottom(host, key) || isNearBottom(host);
}

/** Takes in that the view has been scrolled, by the reader or not. Answers whether they are still at the end. */
export function followScroll(host: Element, key: string, byUser: boolean): boolean {
  const sticky = getChatHistoryViewportRuntime(host).stickyBottom;
  const nearBottom = isNearBottom(host);
  // The event of our own gluing comes a frame late, when a picture may have pushed the bottom away already.
  const isEcho = sticky?.key === key && sticky.active && sticky.scrollTop === host.scrollTop;
  if (nearBottom || sticky?.key !== key) setStickyBottom(host, key, nearBottom);
  else if (!isEcho && (byUser || !isWindowResized(host))) {
    if (byUser || isWhereGlued(host, key)) setStickyBottom(host, key, false);
    else sticky.hasLeft = true;
  }
  return nearBottom || isEcho;
}

export function stickToBottom(host: Element, key: string): void {
  host.scrollTop = getMaxScrollTop(host);
  setStickyBottom(host, key, true);
  getChatHistoryViewportRuntime(host).shiftAnchor = null;
}
