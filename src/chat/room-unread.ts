import type { AppState } from "../core/model/app-state";

/** Direct chats get their count from the server. For rooms it is counted back from the newest message to the mark. */
export function countRoomUnread(chatKey: string, state: Pick<AppState, "conversations" | "lastRead">): number {
  const messages = state.conversations[chatKey];
  const { id: markId = 0, ts: markTs = 0 } = state.lastRead[chatKey] ?? {};
  if (!chatKey.startsWith("room:") || !messages || (markId <= 0 && markTs <= 0)) return 0;

  let count = 0;
  for (let index = messages.length - 1; index >= 0; index -= 1) {
    const message = messages[index];
    if (message?.kind !== "in") continue;
    if (markId > 0 ? (message.id ?? 0) > markId : message.ts > markTs) count += 1;
    else if (markId > 0 || message.ts > 0) break;
  }
  return count;
}
