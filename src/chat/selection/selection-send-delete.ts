import type { ShowToast } from "../../core/appearance/toast-feature";
import { requireOnline, requireSent, requireSignedIn } from "../../core/guards";
import type { Send } from "../../core/model/frames/gateway-message";
import { type ChatMessage, messageSelectionKey, serverMessageId } from "../../core/model/message";
import { nowMs } from "../../core/platform/clock";
import type { Store } from "../../core/store";
import { withoutLines } from "../../persistence/messages/local-removal";
import { outboxScheduleGraceMs } from "../../persistence/outbox/drain-plan";
import { getSelectedLines, resolveChatSelection, withSelectedKeys } from "./selectable";

interface SelectionSendDeleteOptions {
  store: Store;
  send: Send;
  showToast: ShowToast;
  sendNow: (chatKey: string, localIds: readonly string[]) => void;
}

function isHeldBack({ kind, localId, whenOnline, scheduleAt = 0 }: ChatMessage): boolean {
  return kind === "out" && Boolean(localId) && (whenOnline === true || scheduleAt > nowMs() + outboxScheduleGraceMs);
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
    // The server's answer gives these lines new keys; the old ones would stay behind in the selection's count.
    const messageKeys = waiting.flatMap((line) => messageSelectionKey(line) ?? []);
    const localIds = waiting.flatMap(({ localId }) => localId ?? []);
    store.set((state) => withSelectedKeys(state, key, messageKeys, false));
    sendNow(key, localIds);
    showToast(`Отправляем сейчас: ${waiting.length}`, { kind: "info" });
  }

  function sendMessageDelete(id: number): boolean {
    return requireOnline(store) && requireSent(store, send, { type: "message_delete", id });
  }

  /** Own messages go for everybody, the others only from this list. */
  function handleChatSelectionDelete(): void {
    const before = store.get();
    const { selfId } = before;
    const selection = resolveChatSelection(before);
    if (!selection) return;
    const own = selection.messages.filter(({ kind, from }) => kind === "out" && from === selfId);
    if (!own.flatMap((message) => serverMessageId(message) ?? []).every(sendMessageDelete)) return;
    store.set((state) => ({ ...withoutLines(state, selection.key, selection.messages), chatSelection: null }));
  }

  return { handleChatSelectionSendNow, handleChatSelectionDelete };
}
