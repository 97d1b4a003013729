import { createDebouncer } from "../../core/async/debounce";
import { oncePerFrame } from "../../core/async/next-frame";
import { conversationKey } from "../../core/model/chat-target";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { getSelectedTargetAllowingMenu, isChatSearchActive } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";
import { lastIndexOfLine, locateLines } from "../scroll/drawn-lines";
import { getShownChatKey } from "../scroll/viewport-runtime";

const READ_UPDATE_GAP_MS = 160;
const VIEW_INSET_PX = 4;

export interface ReadReports {
  recordRoomLastReadEntry: (chatKey: string, message: ChatMessage) => void;
  maybeSendMessageRead: (peerId: string, messageId: ChatMessage["id"]) => void;
}

/** Only ids from the server tell how far a chat was read, and a line that waits to be sent has none. */
function lowestStoredMessageInView(host: Element, msgs: readonly ChatMessage[]): ChatMessage | undefined {
  const line = locateLines(host, VIEW_INSET_PX).visible.at(-1);
  const lowest = line ? lastIndexOfLine(line) : -1;
  return msgs.findLast((message, index) => index <= lowest && serverMessageId(message) !== null);
}

/** Reports the lowest message that the user can see as read. */
export function createReadTracker(store: Store, host: HTMLElement, reports: ReadReports) {
  let lastUpdateAt = 0;

  function reportRead(): void {
    const state = store.get();
    const target = getSelectedTargetAllowingMenu(state);
    if (!target || isChatSearchActive(state)) return;
    const key = conversationKey(target);
    const message = lowestStoredMessageInView(host, state.conversations[key] ?? []);
    if (!message) return;
    if (target.kind === "dm") reports.maybeSendMessageRead(target.id, message.id);
    else reports.recordRoomLastReadEntry(key, message);
  }

  /** In the frame that shows the message, so that its mark and counters cost no frame of their own. */
  const readUpdate = oncePerFrame(() => {
    lastUpdateAt = Date.now();
    reportRead();
  });
  const laterUpdate = createDebouncer(readUpdate.schedule);

  function scheduleViewportReadUpdate(): void {
    const waitMs = lastUpdateAt + READ_UPDATE_GAP_MS - Date.now();
    // After the device's clock was set back, the last update seems to lie ahead.
    if (waitMs > 0) laterUpdate.scheduleOnce(Math.min(waitMs, READ_UPDATE_GAP_MS));
    else readUpdate.schedule();
  }

  /** A chat too short to scroll is read all the same. One that is read already sends no receipt for a mere redraw. */
  function scheduleIfUnread(): void {
    const { conversations, lastRead } = store.get();
    const key = getShownChatKey(host);
    const newest = conversations[key]?.findLast(({ kind }) => kind === "in");
    if ((newest?.id ?? 0) > (lastRead[key]?.id ?? 0)) scheduleViewportReadUpdate();
  }

  return { scheduleViewportReadUpdate, scheduleIfUnread };
}
