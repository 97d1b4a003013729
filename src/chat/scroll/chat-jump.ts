import { findSameMessage } from "../../core/model/message";
import { centredScrollTop, contentTopOf, findMessageLine } from "./drawn-lines";
import { createSmoothScroller } from "./smooth-scroll";
import { getMaxScrollTop, setStickyBottom } from "./sticky-bottom";
import { getChatHistoryViewportRuntime, getShownChatKey } from "./viewport-runtime";

const HIGHLIGHT_MS = 900;
const RETRY_DELAYS_MS = [0, 160];
const DIVIDER_MARGIN_PX = 12;

interface ChatJumpOptions {
  chatHost: HTMLElement;
  /** Draws the older lines of a chat that has just opened. */
  drawRest: () => void;
}

/** Moves the reader inside the open chat. */
export function createChatJumpFeature({ chatHost, drawRest }: ChatJumpOptions) {
  const runtime = getChatHistoryViewportRuntime(chatHost);
  const smoothScrollChatHostTo = createSmoothScroller(chatHost);
  const setGlued = (active: boolean) => setStickyBottom(chatHost, getShownChatKey(chatHost), active);

  /** Finds the message's line now and later: an older page may come on the way to it and change its index. */
  function lineFinder(index: number): () => HTMLElement | null {
    const message = runtime.drawn?.msgs[index];
    runtime.jumpedTo = message ?? null;
    return () => {
      drawRest();
      return findMessageLine(chatHost, message ? findSameMessage(runtime.drawn?.msgs ?? [], message) : index);
    };
  }

  /** Centres the line at once. */
  function scrollToChatMsgIdx(index: number): void {
    const line = lineFinder(index)();
    if (!line) return;
    chatHost.scrollTop = centredScrollTop(chatHost, line);
    setGlued(false);
  }

  /** Centres the line smoothly and highlights it; false when it is not drawn. */
  function jumpToLine(findLine: () => HTMLElement | null): boolean {
    const line = findLine();
    if (!line) return false;
    setGlued(false);
    smoothScrollChatHostTo(() => {
      // The line may be built anew on the way, when its picture or a reaction arrives.
      const current = line.isConnected ? line : findLine();
      return current && centredScrollTop(chatHost, current);
    });
    line.classList.add("msg-jump");
    setTimeout(() => line.classList.remove("msg-jump"), HIGHLIGHT_MS);
    return true;
  }

  function jumpWhenDrawn(findLine: () => HTMLElement | null, [delayMs, ...laterDelays]: readonly number[]): void {
    if (jumpToLine(findLine) || delayMs === undefined) return;
    setTimeout(() => jumpWhenDrawn(findLine, laterDelays), delayMs);
  }

  function dividerScrollTop(): number | null {
    const divider = chatHost.querySelector(".msg-unread");
    return divider && contentTopOf(chatHost, divider) - DIVIDER_MARGIN_PX;
  }

  /** Stops at the unread divider first, when that is still below the view. */
  function jumpToBottom(onDone: () => void): void {
    const dividerTop = dividerScrollTop();
    const viewBottom = chatHost.scrollTop + chatHost.clientHeight;
    const toDivider = dividerTop !== null && dividerTop + DIVIDER_MARGIN_PX > viewBottom - DIVIDER_MARGIN_PX;
    runtime.jumpedTo = null;
    smoothScrollChatHostTo(toDivider ? dividerScrollTop : () => getMaxScrollTop(chatHost));
    setGlued(!toDivider);
    onDone();
  }

  return {
    scrollToChatMsgIdx,
    jumpToDrawnMessage: (index: number) => jumpToLine(lineFinder(index)),
    /** For callers whose line may be drawn only by the next render. */
    jumpToChatMsgIdx: (index: number) => jumpWhenDrawn(lineFinder(index), RETRY_DELAYS_MS),
    jumpToBottom,
  };
}

export type ChatJumpFeature = ReturnType<typeof createChatJumpFeature>;
