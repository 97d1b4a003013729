import type { ShowToast, ToastOptions } from "../../core/appearance/toast-feature";
import { NO_CONNECTION } from "../../core/guards";
import type { Send } from "../../core/model/frames/gateway-message";
import { getSelectedChatKeyAllowingMenu, isChatSearchActive } from "../../core/model/state/selected-chat";
import { withEntry } from "../../core/records";
import type { Store } from "../../core/store";
import { type SeekResult, seekHistoryToMessage } from "../../persistence/history/history-seek";
import { findMessageIndexById } from "../../persistence/messages/message-ids";
import type { VirtualHistoryFeature } from "../scroll/virtual-history";

const SEEK_LIMITS = { maxPages: 10, limit: 200, stepTimeoutMs: 2600 };
const LOADING = "Загружаем историю…";
const LOADING_TOAST_MS = 25_000;

const SEEK_TOASTS: Record<SeekResult["status"], [string, ToastOptions]> = {
  found: ["История загружена", { kind: "success", timeoutMs: 2500 }],
  cancelled: ["Отменено", { kind: "info", timeoutMs: 2500 }],
  no_conn: [NO_CONNECTION, { kind: "warn", timeoutMs: 6000 }],
  timeout: ["Не удалось загрузить историю (таймаут)", { kind: "warn", timeoutMs: 7000 }],
  not_found: ["Сообщение недоступно", { kind: "info", timeoutMs: 6000 }],
};

export interface PinnedJumpOptions {
  store: Store;
  send: Send;
  showToast: ShowToast;
  ensureIndexVisible: VirtualHistoryFeature["ensureIndexVisible"];
  jumpToChatMsgIdx: (index: number) => void;
}

/** Leads to a pinned message, from the pinned bar or its list, loading older history when that is needed. */
export function createPinnedJump({ store, send, showToast, ensureIndexVisible, jumpToChatMsgIdx }: PinnedJumpOptions) {
  /** Only the latest jump counts; the seek of an older one stops at its next step and shows nothing. */
  let jumpGeneration = 0;

  /** For a loaded message, which may lie outside the drawn window. */
  function jumpToMessageIndex(key: string, index: number): void {
    const state = store.get();
    ensureIndexVisible(key, state.conversations[key]?.length ?? 0, index, isChatSearchActive(state));
    setTimeout(() => jumpToChatMsgIdx(index), 0);
  }

  async function seek(chatKey: string, msgId: number): Promise<void> {
    const generation = jumpGeneration;
    let cancelled = false;
    const onClick = () => {
      cancelled = true;
    };
    const shouldCancel = () =>
      cancelled || generation !== jumpGeneration || getSelectedChatKeyAllowingMenu(store.get()) !== chatKey;

    const actions = [{ id: "cancel", label: "Отменить", onClick }];
    showToast(LOADING, { kind: "info", timeoutMs: LOADING_TOAST_MS, actions });
    const { toast } = store.get();
    const result = await seekHistoryToMessage({ store, send, chatKey, msgId, shouldCancel, ...SEEK_LIMITS });
    if (shouldCancel()) {
      const { toast: shown, status } = store.get();
      // A newer notice stays, such as that of the next search.
      if (!shown || shown === toast) store.set({ toast: null, status: status === LOADING ? "" : status });
      return;
    }
    showToast(...SEEK_TOASTS[result.status]);
    if (result.status === "found") jumpToMessageIndex(chatKey, result.idx);
  }

  /** For a jump to a drawn message: an earlier search must not take the reader away from there. */
  function endSeek(): void {
    jumpGeneration += 1;
    // At each change, a search looks whether it still counts.
    store.notify();
  }

  function jumpToPinnedMessage(key: string, msgId: number): void {
    jumpGeneration += 1;
    store.set((state) => ({ ...state, pinnedMessageActive: withEntry(state.pinnedMessageActive, key, msgId) }));
    const index = findMessageIndexById(store.get().conversations[key] ?? [], msgId);
    if (index >= 0) jumpToMessageIndex(key, index);
    else void seek(key, msgId);
  }

  return { jumpToPinnedMessage, endSeek };
}

export type PinnedJump = ReturnType<typeof createPinnedJump>;
