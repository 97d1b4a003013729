import type { Store } from "../../../core/store";
import { maxMessageId } from "../../messages/message-ids";

/**
 * The newest message id that each chat held when its newest page was asked for. If that page turns out to be the whole
 * chat, older messages that it lacks were deleted, but one that came live after the request is simply new.
 */
export function createHeldMessages(store: Store) {
  const highestIds = new Map<string, number>();

  function note(key: string): void {
    highestIds.set(key, maxMessageId(store.get().conversations[key] ?? []) ?? 0);
  }

  return {
    note,
    /**
     * Called when the connection is lost. This tab also hears the pages that other tabs ask for, but not when they ask.
     * Whatever it holds now is certainly older than any request on the next connection.
     */
    noteAll: (): void => Object.keys(store.get().conversations).forEach(note),
    upTo: (key: string) => highestIds.get(key) ?? 0,
    clear: (): void => highestIds.clear(),
  };
}
