import { CHOOSE_CHAT, requireThat } from "../../core/guards";
import type { ChatTarget } from "../../core/model/chat-target";
import type { Store } from "../../core/store";

/** The chat that files would go to; without one, the status line asks for it. */
export function requireChat(store: Store, given: ChatTarget | null = null): ChatTarget | null {
  const target = given ?? store.get().selected;
  requireThat(store, target !== null, CHOOSE_CHAT);
  return target;
}
