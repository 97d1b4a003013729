import type { ChatMessage } from "../../../../core/model/message";
import { isChatSearchActive } from "../../../../core/model/state/selected-chat";
import type { MenuServices } from "../menu-services";

export type JumpServices = Pick<MenuServices, "store" | "ensureVirtualHistoryIndexVisible" | "jumpToChatMsgIdx">;

/** A long chat draws only a window of its lines, so the window is moved first. */
export function jumpToMessage({ store, ...chat }: JumpServices, chatKey: string, message: ChatMessage): void {
  const state = store.get();
  const lines = state.conversations[chatKey] ?? [];
  const index = lines.indexOf(message);
  chat.ensureVirtualHistoryIndexVisible(chatKey, lines.length, index, isChatSearchActive(state));
  chat.jumpToChatMsgIdx(index);
}
