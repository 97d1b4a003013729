import { oncePerFrame } from "../core/async/next-frame";
import { createAim } from "../core/dom/gestures/aimed-press";
import { setAttribute, setChildren, setHidden } from "../core/dom/reconcile";
import type { AppLayout } from "../core/layout/app-layout";
import type { AppState } from "../core/model/app-state";
import { getDrawnTarget } from "../core/model/state/selected-chat";
import { hasSameFields } from "../core/records";
import type { VirtualLimits } from "../persistence/history/virtual-window";
import { resolveAlbumLayoutOptions } from "./album/album-frame";
import type { AuxMounts } from "./bars/aux-mounts";
import { createChatBars } from "./bars/chat-bars";
import { buildChatRenderState, type ChatRenderState, type ChatView, describeChatView } from "./chat-view";
import { createChatLines } from "./lines/chat-lines";
import { holdPictures } from "./media/held-pictures";
import { isProgressOnlyTransferChange, patchTransferProgress } from "./media/transfer-progress";
import { locateLines } from "./scroll/drawn-lines";
import { chooseWindow, measureAverageRowHeight, TAIL_MESSAGES } from "./scroll/drawn-window";
import { placeOfAnchor, type ReaderPlace, readReaderPlace, restoreReaderPlace } from "./scroll/reader-place";
import { keepPlaceAfterResize } from "./scroll/scroll-anchor";
import { isNearBottom, isWherePut } from "./scroll/sticky-bottom";
import { createUnreadDividerPlacer } from "./scroll/unread-divider-placer";
import {
  CHAT_RENDERED_EVENT,
  getChatHistoryViewportRuntime,
  resetChatHistoryViewportRuntime,
  type ScrollAnchor,
} from "./scroll/viewport-runtime";

const CHAT_KIND_CLASSES = { dm: "chat-dm", group: "chat-group", board: "chat-board" };

interface ChatRendererOptions {
  layout: AppLayout;
  limits: VirtualLimits;
  auxMounts: AuxMounts;
}

function classifyChange(before: ChatRenderState, after: ChatRenderState): "none" | "progress" | "lines" {
  if (!hasSameFields({ ...before, fileTransfersRef: after.fileTransfersRef }, after)) return "lines";
  if (before.fileTransfersRef === after.fileTransfersRef) return "none";
  return isProgressOnlyTransferChange(before.fileTransfersRef, after.fileTransfersRef) ? "progress" : "lines";
}

/** Draws the open conversation. It runs on every state change, so it first asks whether anything it shows has changed. */
export function createChatRenderer({ layout, limits, auxMounts }: ChatRendererOptions) {
  const { chatHost } = layout;
  const runtime = getChatHistoryViewportRuntime(chatHost);
  const lines = createChatLines();
  const bars = createChatBars(layout, auxMounts);
  const aim = createAim(lines.element, {
    findParts: () => (isNearBottom(chatHost) ? findNewestLines() : locateLines(chatHost).visible),
    findLatest: lines.findLatest,
    isScrolledByUser: () => !isWherePut(chatHost),
  });
  const placeUnreadDivider = createUnreadDividerPlacer(chatHost);
  const rowMeasuring = oncePerFrame(() => measureAverageRowHeight(chatHost, lines.element));
  // A frame's callback still comes before the paint; a timer set in it comes after.
  const afterFirstPaint = oncePerFrame(() => setTimeout(drawRest));
  let memo: ChatRenderState | null = null;
  /** A chat of which only the newest lines are drawn as yet. */
  let opening: ChatView | null = null;
  /** Where the reader was when a dialog or a page took the chat's place; null at the bottom. */
  let leftAt: ScrollAnchor | null = null;

  // Observers are told before the frame is painted, so the reader never sees the shift that is undone here.
  if (typeof ResizeObserver === "function") {
    const linesObserver = new ResizeObserver(() => keepPlaceAfterResize(chatHost));
    for (const element of [lines.element, chatHost]) linesObserver.observe(element);
  }

  // A preview takes the shape of its picture when that has loaded.
  layout.chat.addEventListener("load", aim.remember, true);

  /** Those in a view at the end. This comes with every message, and takes no look at the hundreds of lines above. */
  function findNewestLines(): Element[] {
    const { top } = chatHost.getBoundingClientRect();
    const found: Element[] = [];
    let line = lines.element.lastElementChild;
    for (; line && line.getBoundingClientRect().bottom > top; line = line.previousElementSibling) found.push(line);
    return found;
  }

  /**
   * The first of these that applies:
   * 1. the message that the reader is being taken to, which counts for one redraw;
   * 2. while the chat is drawn, where the view stands;
   * 3. where the reader was when a dialog or a page took the chat's place, until the chat is back or closed;
   * 4. the end.
   */
  function findReaderPlace({ key, msgs }: ChatView): ReaderPlace {
    const { drawn, windowRequest } = runtime;
    if (windowRequest?.key === key && windowRequest.index !== undefined) {
      return { kind: "jump", index: windowRequest.index };
    }
    if (drawn?.key === key) return readReaderPlace(chatHost, key, msgs);
    return placeOfAnchor(leftAt?.key === key ? leftAt : null, msgs);
  }

  /** Hundreds of lines take several frames' time to build, so a chat that `isOpening` shows its newest ones first. */
  function redraw(view: ChatView, isOpening: boolean): void {
    const { key, target, msgs, hits, searchActive } = view;
    const place = findReaderPlace(view);
    if (runtime.drawn?.key === key) {
      aim.remember();
    } else {
      aim.forget();
      holdPictures(lines.element);
    }
    const albumLayout = resolveAlbumLayoutOptions(layout.chat, view.mobileUi);
    const tailOnly = isOpening && place.kind === "end" && !searchActive && msgs.length > TAIL_MESSAGES;
    const range = chooseWindow(chatHost, { key, count: msgs.length, searchActive, place, tailOnly, limits });

    for (const [kind, name] of Object.entries(CHAT_KIND_CLASSES))
      layout.chat.classList.toggle(name, kind === target.kind);
    setAttribute(chatHost, "data-chat-key", key);
    lines.renderChatLines({
      ...view,
      ...range,
      ...placeUnreadDivider(view, range.virtualStart, place.kind === "end"),
      chatKey: key,
      boardUi: target.kind === "board",
      searchHits: new Set(hits),
      activeHitIdx: hits[view.activePos] ?? null,
      albumLayout,
    });
    setChildren(chatHost, [lines.element]);
    bars.renderBars(view);

    runtime.drawn = { key, msgs, start: range.virtualStart, end: range.virtualEnd, tailOnly };
    runtime.windowRequest = null;
    opening = tailOnly ? view : null;
    if (tailOnly) afterFirstPaint.schedule();
    leftAt = null;
    restoreReaderPlace(chatHost, key, place);
    setHidden(layout.chatJump, isNearBottom(chatHost));
    rowMeasuring.schedule();
    chatHost.dispatchEvent(new Event(CHAT_RENDERED_EVENT));
  }

  /**
   * Adds the older lines of a chat that has just opened. They follow once its newest lines have been painted, or at once
   * when the reader jumps to a message before that.
   */
  function drawRest(): void {
    if (opening) redraw(opening, false);
  }

  function hideChat(): void {
    if (!runtime.drawn) return;
    leftAt = runtime.shiftAnchor;
    memo = opening = null;
    resetChatHistoryViewportRuntime(chatHost);
    bars.hideBars();
    layout.chat.classList.remove(...Object.values(CHAT_KIND_CLASSES));
  }

  function renderChat(state: AppState): void {
    const target = getDrawnTarget(state);
    if (!target) {
      hideChat();
      if (!state.selected) leftAt = runtime.unreadPin = null;
      setChildren(chatHost, []);
      return;
    }
    const view = describeChatView(state, target);
    const before = memo;
    memo = buildChatRenderState(view);
    const change = before && !runtime.windowRequest ? classifyChange(before, memo) : "lines";
    if (change === "lines") redraw(view, runtime.drawn?.key !== view.key || opening !== null);
    if (change !== "progress") return;
    patchTransferProgress(chatHost, state.fileTransfers);
    // A hidden tab draws the older lines much later, and the view of the opening would bring back its progress.
    if (opening) opening = view;
  }

  return { renderChat, drawRest, hideChat };
}

export type ChatRenderer = ReturnType<typeof createChatRenderer>;
