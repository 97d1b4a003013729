import type { ChatMessage } from "../../core/model/message";
import type { ReadBefore } from "../lines/unread-divider";
import type { MessageAnchor } from "./message-anchor";

/** Says whether the reader is glued to the newest message, and at which position that was decided. */
interface StickyBottomState {
  key: string;
  active: boolean;
  scrollTop: number;
  /** Those of the window at that time. */
  width: number;
  height: number;
  /** Whether the view has moved away since, though no user has scrolled: on a glide to the bottom, for one. */
  hasLeft: boolean;
}

/** Where one edge of a message's line stood on the screen. */
export interface AnchoredLine {
  message: ChatMessage;
  index: number;
  edge: "top" | "bottom";
  y: number;
}

/** Pins the reader's place. The lines after the first stand in for it, should it be deleted. */
export interface ScrollAnchor {
  key: string;
  lines: AnchoredLine[];
  scrollTop: number;
  /** That of the host at that time. */
  width: number;
}

/** Keeps the unread divider at its message while the read mark moves on. */
interface UnreadPin {
  key: string;
  /** Left out while the first unread message may be on an older page. */
  anchor?: MessageAnchor;
  /** Meanwhile, what tells that message once its page is here. */
  readBefore?: ReadBefore;
  /** Set once the reader has left the bottom by hand: the divider then goes on the return to it. */
  mayGo: boolean;
}

/** The messages on the page: those from `start` up to, but without, `end`. */
interface DrawnWindow {
  key: string;
  msgs: readonly ChatMessage[];
  start: number;
  end: number;
  /** The chat has just opened, and the other lines of its window follow after the first paint. */
  tailOnly: boolean;
}

/** What the renderer, the scroll listeners and the jumps share about one chat host. */
interface ChatViewportRuntime {
  stickyBottom: StickyBottomState | null;
  /** What stays in place when lines change size between redraws; none while the view is glued to the bottom. */
  shiftAnchor: ScrollAnchor | null;
  /** The message that the reader was taken to, until they scroll by hand. */
  jumpedTo: ChatMessage | null;
  /** When the reader last used the wheel, a finger or a key that scrolls. */
  userScrolledAt: number;
  compensatedAt: number;
  virtualAvgHeights: Map<string, number>;
  unreadPin: UnreadPin | null;
  drawn: DrawnWindow | null;
  /** Makes the next pass draw a new window: around the message at `index`, or else around the reader. */
  windowRequest: { key: string; index?: number } | null;
}

const runtimes = new WeakMap<Element, ChatViewportRuntime>();

function blankRuntime(): ChatViewportRuntime {
  return {
    stickyBottom: null,
    shiftAnchor: null,
    jumpedTo: null,
    userScrolledAt: 0,
    compensatedAt: 0,
    virtualAvgHeights: new Map(),
    unreadPin: null,
    drawn: null,
    windowRequest: null,
  };
}

export function getChatHistoryViewportRuntime(host: Element): ChatViewportRuntime {
  const runtime = runtimes.get(host) ?? blankRuntime();
  runtimes.set(host, runtime);
  return runtime;
}

/** When the chat comes back, its unread divider is where it was, and a jump asked for from a dialog is carried out. */
export function resetChatHistoryViewportRuntime(host: Element): void {
  const runtime = getChatHistoryViewportRuntime(host);
  const { windowRequest, unreadPin } = runtime;
  Object.assign(runtime, blankRuntime(), { windowRequest, unreadPin });
}

/** The chat that the host shows; empty while it shows anything else. */
export function getShownChatKey(host: HTMLElement): string {
  return host.dataset.chatKey ?? "";
}

/** Dispatched on the host after each full redraw. */
export const CHAT_RENDERED_EVENT = "tolvira:chat-rendered";

/** Notes that the view was scrolled to hold a line in place, which is not to be taken for the user's doing. */
export function markViewportCompensated(host: Element): void {
  getChatHistoryViewportRuntime(host).compensatedAt = Date.now();
}

export function wasViewportCompensatedWithin(host: Element, ms: number): boolean {
  return Date.now() - getChatHistoryViewportRuntime(host).compensatedAt < ms;
}
