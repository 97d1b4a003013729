/** Offers the open chat what other apps shared with this one, as soon as there is a chat that can take it. */
import type { ShowToast } from "../../core/appearance/toast-feature";
import { cutText } from "../../core/bounded-text";
import { createListenerSet } from "../../core/dom/listener-set";
import { CHOOSE_CHAT, NO_CONNECTION } from "../../core/guards";
import type { AppState } from "../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../core/model/chat-target";
import { appMsgMaxLen } from "../../core/model/message";
import { getPostingRefusal } from "../../core/model/state/account/posting-rights";
import { SIGN_IN_FIRST } from "../../core/model/state/dialogs";
import { getSelectedChatKey, getSelectedTarget } from "../../core/model/state/selected-chat";
import { readSharePayload, SHARE_QUEUE_LIMIT } from "../../core/platform/service-worker/payloads";
import type { SharePayload } from "../../core/platform/service-worker/protocol";
import { onPwaEvent } from "../../core/platform/service-worker/window-events";
import type { Store } from "../../core/store";
import type { OpenFileSendModal } from "../../files/attach/file-send-modal";
import { applyDraftsLocal } from "../../persistence/stores/delivery-state";
import { setDraft } from "../../persistence/stores/drafts";

const RECEIVED_TOAST_MS = 4000;

export interface PwaShareOptions {
  store: Store;
  input: HTMLTextAreaElement;
  setComposerText: (text: string) => void;
  showToast: ShowToast;
  /** What opens the send dialog. Null while the open chat's code is missing; `askAgain` is called once it may be here. */
  wantFileSendModal: (askAgain: () => void) => OpenFileSendModal | null;
}

function shareTextFromPayload({ title, text, url }: SharePayload): string {
  return cutText([title, text, url].filter(Boolean).join("\n"), appMsgMaxLen);
}

function getShareRefusal(state: AppState, target: ChatTarget | null): string | null {
  if (state.conn !== "connected") return NO_CONNECTION;
  if (!state.authed) return SIGN_IN_FIRST;
  return target ? getPostingRefusal(state, target) : CHOOSE_CHAT;
}

export function createPwaShareFeature(options: PwaShareOptions) {
  const { store, input, setComposerText, showToast, wantFileSendModal } = options;
  let queue: SharePayload[] = [];

  /** While a message is being edited the composer holds that message, and takes nothing else. */
  function appendToComposer(text: string, target: ChatTarget): boolean {
    if (!text || store.get().editing) return false;
    const value = input.value ? `${input.value}\n${text}` : text;
    setComposerText(value);
    store.set((state) => ({
      ...applyDraftsLocal(state, setDraft(state.drafts, conversationKey(target), value)),
      input: value,
    }));
    return true;
  }

  function deliver(payload: SharePayload, target: ChatTarget, openFileSendModal: OpenFileSendModal): void {
    const text = shareTextFromPayload(payload);
    if (payload.files.length === 0) {
      if (appendToComposer(text, target)) showToast("Поделиться: текст добавлен в поле ввода", { kind: "info" });
      return;
    }
    // Any website can post a share, so files leave only when the user has seen them and said so.
    openFileSendModal(payload.files, target, {
      ...(text && { caption: text }),
      onSent: (count) => showToast(`Поделиться: отправлено файлов — ${count}`, { kind: "success" }),
    });
    if (text && store.get().editing) {
      store.set({ status: "Подпись из share не добавлена: вы редактируете сообщение" });
    }
  }

  /** Each share of files opens a dialog, and the shares after it wait until that has closed. */
  function drainQueue(): void {
    const state = store.get();
    const [next] = queue;
    if (!next || (state.selected && state.modal)) return;
    const target = getSelectedTarget(state);
    const refusal = getShareRefusal(state, target);
    if (refusal) store.set({ status: refusal });
    const openFileSendModal = refusal ? null : wantFileSendModal(drainQueue);
    if (!target || !openFileSendModal) return;
    queue = queue.slice(1);
    deliver(next, target, openFileSendModal);
    drainQueue();
  }

  function receive(detail: unknown): void {
    const payload = readSharePayload(detail);
    if (!payload) return;
    queue = [...queue, payload].slice(-SHARE_QUEUE_LIMIT);
    const what = payload.files.length > 0 ? `Файлов: ${payload.files.length}` : "Текст";
    showToast(`Поделиться: получено (${what})`, { kind: "info", timeoutMs: RECEIVED_TOAST_MS });
    drainQueue();
  }

  function retry(): void {
    // Opening a chat fills the composer with its draft after the state has changed, so that must end first.
    if (queue.length > 0) queueMicrotask(drainQueue);
  }

  function listen(signal: AbortSignal): void {
    const readiness = (state: AppState) => [state.conn, state.authed, getSelectedChatKey(state)];
    signal.addEventListener("abort", onPwaEvent("tolvira:pwa-share", receive));
    signal.addEventListener("abort", store.watch(readiness, retry));
  }

  /** For the search page, which covers the chat: the selected chat counts although it is not in view. */
  function tryAppendShareTextToSelected(text: string): boolean {
    const { selected } = store.get();
    if (!selected || getShareRefusal(store.get(), selected) || !appendToComposer(text, selected)) return false;
    input.focus();
    return true;
  }

  /** What one user was about to share must not go out from the next one's account. */
  function onLogout(): void {
    queue = [];
  }

  return {
    ...createListenerSet(listen),
    tryAppendShareTextToSelected,
    hasWaitingShare: () => queue.length > 0,
    onLogout,
  };
}
