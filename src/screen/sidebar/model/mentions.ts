import type { LastReadMark } from "../../../core/model/chat-view";
import { type ChatMessage, serverMessageId } from "../../../core/model/message";
import type { SidebarState } from "./sidebar-state";

const MENTION = /@([a-z0-9_]{3,16})/gi;

/** In lower case and without the "@". An ID made of digits alone can be mentioned too. */
function collectOwnHandles({ selfId, profiles }: SidebarState): string[] {
  if (!selfId) return [];
  return [selfId, profiles[selfId]?.handle ?? ""].map((name) => name.trim().toLowerCase().replace(/^@/, ""));
}

function mentionsOwnHandle(text: string, handles: readonly string[]): boolean {
  return [...text.matchAll(MENTION)].some(([, name]) => name && handles.includes(name.toLowerCase()));
}

function isRead(message: ChatMessage, { id: markId = 0, ts: markTs = 0 }: Partial<LastReadMark> = {}): boolean {
  if (markId > 0) return (serverMessageId(message) ?? Number.POSITIVE_INFINITY) <= markId;
  return message.ts > 0 && message.ts <= markTs;
}

/** Whether a room's last message is unread and names the user. Earlier ones are not looked at. */
export function mentionForKey(state: SidebarState, chatKey: string): boolean {
  const last = state.conversations[chatKey]?.at(-1);
  if (last?.kind !== "in" || last.from === state.selfId || !last.text.includes("@")) return false;
  return mentionsOwnHandle(last.text, collectOwnHandles(state)) && !isRead(last, state.lastRead[chatKey]);
}
