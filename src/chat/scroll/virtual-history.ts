import { createDebouncer } from "../../core/async/debounce";
import type { AppState } from "../../core/model/app-state";
import { isChatSearchActive } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";
import { patchHistorySync } from "../../persistence/history/history-sync";
import {
  maxVirtualStart,
  shouldVirtualizeHistory,
  type VirtualLimits,
  virtualStartForIndex,
} from "../../persistence/history/virtual-window";
import { getReaderIndex } from "./drawn-lines";
import { computeVirtualStart } from "./drawn-window";
import { hasActiveStickyBottom, isChatAtEnd, setStickyBottom } from "./sticky-bottom";
import { getChatHistoryViewportRuntime } from "./viewport-runtime";

const MOVE_GAP_MS = 120;
const TOP_MARGIN_PX = 2;

interface VirtualHistoryOptions {
  store: Store;
  chatHost: HTMLElement;
  limits: VirtualLimits;
}

/** Moves the drawn window of a long chat along with the reader. */
export function createVirtualHistoryFeature({ store, chatHost, limits }: VirtualHistoryOptions) {
  const runtime = getChatHistoryViewportRuntime(chatHost);
  const heldBackMove = createDebouncer(maybeUpdateVirtualWindow, MOVE_GAP_MS);
  let lastMoveAt = 0;

  function moveWindow(key: string, virtualStart: number, index?: number): void {
    runtime.windowRequest = { key, index };
    store.set((state) => patchHistorySync(state, key, { virtualStart }));
  }

  /**
   * Brings the state up to date with the window that the last redraw has chosen, since a redraw must not write the state
   * itself. Left out while the view is glued to the bottom: there every new message moves the window, and each write
   * draws the screen again.
   */
  function storeDrawnStart(key: string, virtualStart: number): void {
    if (hasActiveStickyBottom(chatHost, key) || (store.get().historyVirtualStart[key] ?? 0) === virtualStart) return;
    store.set((state) => patchHistorySync(state, key, { virtualStart }));
  }

  function maybeUpdateVirtualWindow(): void {
    const { drawn } = runtime;
    // A chat that has just opened is about to draw its last window by itself.
    if (!drawn || (drawn.tailOnly && isChatAtEnd(chatHost, drawn.key))) return;
    const msgsLength = drawn.msgs.length;
    if (!shouldVirtualizeHistory(msgsLength, isChatSearchActive(store.get()), limits.threshold)) return;
    const target = isChatAtEnd(chatHost, drawn.key)
      ? maxVirtualStart(msgsLength, limits.windowSize)
      : computeVirtualStart({ msgsLength, currentStart: drawn.start, readerIndex: getReaderIndex(chatHost) }, limits);
    if (target === drawn.start) {
      storeDrawnStart(drawn.key, target);
      return;
    }
    if (Math.abs(Date.now() - lastMoveAt) < MOVE_GAP_MS) {
      // A drag of the scrollbar may end just now, with the reader on an empty spacer.
      heldBackMove.scheduleOnce();
      return;
    }
    lastMoveAt = Date.now();
    moveWindow(drawn.key, target);
  }

  /** Called before a jump: lets go of the bottom and, when the message is not drawn, draws the window around it. */
  function ensureIndexVisible(key: string, count: number, index: number, searching: boolean): void {
    if (!key || index < 0 || !shouldVirtualizeHistory(count, searching, limits.threshold)) return;
    const { drawn } = runtime;
    setStickyBottom(chatHost, key, false);
    if (drawn?.key === key && index >= drawn.start && index < drawn.end) return;
    moveWindow(key, virtualStartForIndex(count, index, limits.windowSize), index);
  }

  /** At the very top of a fully loaded chat the first window is drawn without delay. Answers whether it moved. */
  function maybeClampStartAtTop({ historyLoaded, historyHasMore }: AppState): boolean {
    const { drawn } = runtime;
    if (!drawn || drawn.start === 0 || !historyLoaded[drawn.key] || historyHasMore[drawn.key] !== false) return false;
    // The glue is asked first: this runs after every pass, and reading the position forces a layout.
    if (hasActiveStickyBottom(chatHost, drawn.key) || chatHost.scrollTop > TOP_MARGIN_PX) return false;
    moveWindow(drawn.key, 0);
    return true;
  }

  return { maybeUpdateVirtualWindow, ensureIndexVisible, maybeClampStartAtTop };
}

export type VirtualHistoryFeature = ReturnType<typeof createVirtualHistoryFeature>;
