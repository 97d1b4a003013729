/** Short texts that watchers compare to learn whether a list changed in a way that matters to them. */
import type { ChatMessage } from "../message";

export function idListSignature(list: readonly { id: string }[]): string {
  return list.map(({ id }) => id).join("|");
}

export function onlineFingerprint(contacts: readonly { id: string; online?: boolean }[]): string {
  return contacts.map(({ id, online }) => `${id}:${online ? 1 : 0}`).join("|");
}

/** Changes when a conversation grows or its last message is confirmed, without walking the list. */
export function convoSig(messages: readonly Pick<ChatMessage, "id" | "ts">[] = []): string {
  const last = messages.at(-1);
  return `${messages.length}:${last?.id ?? last?.ts ?? ""}`;
}
