import { getChatHistoryViewportRuntime, getShownChatKey } from "./viewport-runtime";

const BOTTOM_MARGIN_PX = 24;

export function getMaxScrollTop(host: Element): number {
  return Math.max(0, host.scrollHeight - host.clientHeight);
}

export function isNearBottom(host: Element): boolean {
  return host.scrollTop >= getMaxScrollTop(host) - BOTTOM_MARGIN_PX;
}

/** Records, at the present position, that the view is glued to the bottom or that it is not. */
export function setStickyBottom(host: Element, key: string, active: boolean): void {
  getChatHistoryViewportRuntime(host).stickyBottom = { key, active, scrollTop: Math.max(0, host.scrollTop) };
}

export function hasActiveStickyBottom(host: Element, key: string): boolean {
  const sticky = getChatHistoryViewportRuntime(host).stickyBottom;
  return sticky?.key === key && sticky.active;
}

/** The glue holds while the view stays where it was glued, however much has grown below it since. */
export function shouldStickToBottom(host: HTMLElement, key = getShownChatKey(host)): boolean {
  const sticky = getChatHistoryViewportRuntime(host).stickyBottom;
  return sticky?.key === key && sticky.active && Math.abs(host.scrollTop - sticky.scrollTop) <= BOTTOM_MARGIN_PX;
}

export function isChatAtEnd(host: HTMLElement, key: string): boolean {
  return shouldStickToBottom(host, key) || isNearBottom(host);
}

export function stickToBottom(host: Element, key: string): void {
  host.scrollTop = getMaxScrollTop(host);
  setStickyBottom(host, key, true);
  getChatHistoryViewportRuntime(host).shiftAnchor = null;
}
