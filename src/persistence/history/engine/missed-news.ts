/**
 * Chats whose news may have been missed: while the connection was down, or while the user was not in the room. A delta
 * brings the new messages only. Edits, reactions and read marks come with the newest page, so a chat stays here until
 * that has arrived.
 */
export function createMissedNews() {
  const chats = new Map<string, "unasked" | "asked">();

  return {
    note: (key: string): void => void chats.set(key, "unasked"),
    has: (key: string) => chats.has(key),
    /** Whether the chat has not been asked for since then. Its first request ignores the repeat budgets. */
    isUnasked: (key: string) => chats.get(key) === "unasked",
    onAsked(key: string): void {
      if (chats.has(key)) chats.set(key, "asked");
    },
    /** A small page leaves out what has changed below it. */
    settle(key: string, isSmall: boolean): void {
      if (isSmall) chats.set(key, "asked");
      else chats.delete(key);
    },
    clear: (): void => chats.clear(),
  };
}
