import type { ChatTarget } from "../model/chat-target";
import { deviceStorage } from "./storage";

const MAX_ID_LENGTH = 96;

/** Records which chat an account opened last. The client does not reopen it at start. */
export function saveLastActiveTarget(accountId: string, { kind, id }: ChatTarget): void {
  const account = accountId.trim();
  if (![account, id].every((text) => text && text.length <= MAX_ID_LENGTH)) return;
  deviceStorage.setJson(`tolvira_last_active_target_v1:${account}`, { v: 1, target: { kind, id }, at: Date.now() });
}
