import { createDebouncer } from "../../core/async/debounce";
import { conversationKey } from "../../core/model/chat-target";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { getSelectedTargetAllowingMenu, isChatSearchActive } from "../../core/model/state/selected-chat";
import { clamp } from "../../core/numbers";
import { nowMs } from "../../core/platform/clock";
import type { Store } from "../../core/store";
import { lastIndexOfLine, locateLines } from "../scroll/drawn-lines";
import { getShownChatKey } from "../scroll/viewport-runtime";

const READ_UPDATE_GAP_MS = 160;
const VIEW_INSET_PX = 4;

export interface ReadReports {
  recordRoomLastReadEntry: (chatKey: string, message: ChatMessage) => void;
  maybeSendMessageRead: (peerId: string, messageId: number) => void;
}

function lowestVisibleMessage(host: Element, msgs: readonly ChatMessage[]): ChatMessage | undefined {
  const line = locateLines(host, VIEW_INSET_PX).visible.at(-1);
  let index = line ? lastIndexOfLine(line) : -1;
  while (msgs[index]?.kind === "sys") index -= 1;
  return msgs[index];
}

/** Reports the lowest message that the user can see as read. */
export function createReadTracker(store: Store, host: HTMLElement, reports: ReadReports) {
  let lastUpdateAt = 0;

  function reportRead(): void {
    const state = store.get();
    const target = getSelectedTargetAllowingMenu(state);
    if (!target || isChatSearchActive(state)) return;
    const key = conversationKey(target);
    const message = lowestVisibleMessage(host, state.conversations[key] ?? []);
    if (!message) return;
    const id = serverMessageId(message);
    if (target.kind !== "dm") reports.recordRoomLastReadEntry(key, message);
    else if (id !== null) reports.maybeSendMessageRead(target.id, id);
  }

  const readUpdate = createDebouncer(() => {
    lastUpdateAt = nowMs();
    reportRead();
  });

  function scheduleViewportReadUpdate(): void {
    readUpdate.scheduleOnce(clamp(lastUpdateAt + READ_UPDATE_GAP_MS - nowMs(), 0, READ_UPDATE_GAP_MS));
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
