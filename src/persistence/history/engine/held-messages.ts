import type { Store } from "../../../core/store";
import { maxMessageId } from "../../messages/message-ids";

/** How far each chat reached before its newest page was asked for, or before the connection was there at all. */
export function createHeldMessages(store: Store) {
  const highestIds = new Map<string, number>();

  function note(key: string): void {
    highestIds.set(key, maxMessageId(store.get().conversations[key] ?? []) ?? 0);
  }

  return {
    note,
    /** Another tab's requests go unnoticed here, but whatever is held now is older than the next connection. */
    noteAll: (): void => Object.keys(store.get().conversations).forEach(note),
    upTo: (key: string) => highestIds.get(key) ?? 0,
    clear: (): void => highestIds.clear(),
  };
}
