/*
 * Sends the held-back messages of a selection at once, or deletes the selected ones. Sending
 * starts from all selected lines, because those that wait have no server id yet; deletion goes
 * through resolveChatSelection and sees only messages with one. Sending releases just the lines it
 * handled, while deletion ends the whole selection.
 */
import type { ShowToast } from "../../core/appearance/toast-feature";
import { requireOnline, requireSent, requireSignedIn } from "../../core/guards";
import type { Send } from "../../core/model/frames/gateway-message";
import { type ChatMessage, messageSelectionKey, serverMessageId } from "../../core/model/message";
import type { Store } from "../../core/store";
import { withoutEditOf, withoutLines } from "../../persistence/messages/local-removal";
import { getSelectedLines, isHeldBack, resolveChatSelection, withSelectedKeys } from "./selectable";

interface SelectionSendDeleteOptions {
  store: Store;
  send: Send;
  showToast: ShowToast;
  sendNow: (chatKey: string, localIds: readonly string[]) => void;
}

export function createChatSelectionSendDeleteFeature({ store, send, showToast, sendNow }: SelectionSendDeleteOptions) {
  function handleChatSelectionSendNow(): void {
    const { key, lines } = getSelectedLines(store.get());
    if (lines.length === 0 || !requireSignedIn(store)) return;
    const waiting = lines.filter(isHeldBack);
    if (waiting.length === 0) {
      showToast("Нет запланированных сообщений в выборе", { kind: "info" });
      return;
    }
    // What was acted upon is no longer selected; the rest of the selection has not been touched.
    const messageKeys = waiting.flatMap((line) => messageSelectionKey(line) ?? []);
    // Both lists are taken from the lines before the store changes and sendNow runs, so they
    // describe the same messages.
    const localIds = waiting.flatMap(({ localId }) => localId ?? []);
    store.set((state) => withSelectedKeys(state, key, messageKeys, false));
    sendNow(key, localIds);
    showToast(`Отправляем сейчас: ${waiting.length}`, { kind: "info" });
  }

  function sendMessageDelete(id: number): boolean {
    return requireOnline(store) && requireSent(store, send, { type: "message_delete", id });
  }

  /** Own messages go for everybody, once the server has deleted them; the others go at once, and only from here. */
  function handleChatSelectionDelete(): void {
    const { selfId } = store.get();
    const selection = resolveChatSelection(store.get());
    if (!selection) return;
    const isOwn = ({ kind, from }: ChatMessage) => kind === "out" && from === selfId;
    const ownIds = selection.messages.filter(isOwn).flatMap((message) => serverMessageId(message) ?? []);
    // Stops at the first delete that cannot be sent, and then nothing is removed here. Without own
    // messages the test passes at once, so received ones can be hidden offline.
    if (!ownIds.every(sendMessageDelete)) return;
    const others = selection.messages.filter((message) => !isOwn(message));
    // Works on the current state, not on the snapshot read above, since sending may have changed
    // the store.
    store.set((state) => ({
      ...withoutLines(withoutEditOf(state, ownIds), selection.key, others),
      chatSelection: null,
    }));
  }

  return { handleChatSelectionSendNow, handleChatSelectionDelete };
}
