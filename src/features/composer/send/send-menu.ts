/*
 * Builds the menu of ways to send and opens the schedule dialog from it. Opening the menu takes a
 * snapshot of the composer and keeps it outside the store, so that a chosen item works on the
 * text, reply and forward of that moment. The snapshot can be read through `getSendMenuDraft` and
 * passed to `openSendScheduleModalWithDraft`, which checks it again before it opens the dialog.
 */
import { CHOOSE_CHAT, requireSignedIn } from "../../../core/guards";
import type { AppState } from "../../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../../core/model/chat-target";
import { type HelperDraft, SUGGESTED_SCHEDULE_DELAY_MS } from "../../../core/model/composer";
import type { ContextMenuItem } from "../../../core/model/dialogs/context-menu";
import { isOfflineContact } from "../../../core/model/state/account/online";
import { withDialog } from "../../../core/model/state/dialogs";
import { getSelectedTarget } from "../../../core/model/state/selected-chat";
import type { Store } from "../../../core/store";

export const FINISH_EDITING_FIRST = "Сначала завершите редактирование";

/** What the composer held when the menu opened; the menu's items send exactly this. */
export interface SendMenuDraft {
  target: ChatTarget;
  text: string;
  replyDraft: HelperDraft | null;
  forwardDraft: HelperDraft | null;
  preserveComposer: boolean;
}

interface SendMenuOptions {
  store: Store;
  getComposerRawText: () => string;
  markUserActivity: () => void;
}

/** The chat with oneself serves for reminders. */
function isSelfChat(state: AppState, { kind, id }: ChatTarget): boolean {
  return kind === "dm" && id === state.selfId;
}

/**
 * An edit in another chat does not count; what matters is whether the edit belongs to the chat the
 * message is meant for.
 */
function isEditing(state: AppState, target: ChatTarget): boolean {
  return state.editing?.key === conversationKey(target);
}

/**
 * Items that make no sense for the chat are left out, while an edit or a blank text disables those
 * that remain. For an offline contact "hi" gives three enabled items and " " the same three
 * disabled; the chat with oneself has just the reminder.
 */
function sendMenuItems(state: AppState, { target, text }: SendMenuDraft): ContextMenuItem[] {
  const reminder = isSelfChat(state, target);
  const editing = isEditing(state, target);
  const offline = isOfflineContact(state, target);
  const items: (ContextMenuItem | false)[] = [
    !reminder && { id: "composer_send_silent", label: "Отправить без звука", icon: "🔕" },
    { id: "composer_send_schedule", label: reminder ? "Напомнить" : "Запланировать", icon: "🗓" },
    offline && !editing && { id: "composer_send_when_online", label: "Когда будет онлайн", icon: "🕓" },
  ];
  return items.filter((item) => item !== false).map((item) => ({ ...item, disabled: editing || !text.trim() }));
}

function withScheduleDialog(state: AppState, draft: SendMenuDraft): AppState {
  const text = draft.text.trimEnd();
  // The edit is checked here again because the draft may come from a caller other than the menu.
  // In both refusals the state gets a status and no dialog.
  if (isEditing(state, draft.target)) return { ...state, status: FINISH_EDITING_FIRST };
  if (!text) return { ...state, status: "Введите сообщение" };
  // In other chats this is false, which spreads to nothing below, so the dialog gets no title or
  // button label from here.
  const labels = isSelfChat(state, draft.target) && { title: "Напоминание", confirmLabel: "Создать" };
  const suggestedAt = Date.now() + SUGGESTED_SCHEDULE_DELAY_MS;
  // `text` follows the draft in the spread, so the trimmed text replaces the raw one.
  return withDialog(state, { kind: "send_schedule", ...draft, text, suggestedAt, ...labels });
}

export function createComposerSendMenuFeature({ store, getComposerRawText, markUserActivity }: SendMenuOptions) {
  // Holds the last snapshot until it is cleared or the next opening replaces it.
  let menuDraft: SendMenuDraft | null = null;

  // Returns null just when no chat is selected. An empty composer still gives a draft, and its
  // menu opens with the items disabled.
  function buildSendMenuDraftFromComposer(state: AppState): SendMenuDraft | null {
    const target = getSelectedTarget(state);
    if (!target) return null;
    const ofThisChat = (draft: HelperDraft | null) => (draft?.key === conversationKey(target) ? draft : null);
    const forwardDraft = ofThisChat(state.forwardDraft);
    // Falls back to the forwarded text and then to its preview, so a forward without a comment can
    // be scheduled as well.
    const text = getComposerRawText().trimEnd() || forwardDraft?.text || forwardDraft?.preview || "";
    return { target, text, replyDraft: ofThisChat(state.replyDraft), forwardDraft, preserveComposer: false };
  }

  function openSendMenuWithDraft(x: number, y: number, draft: SendMenuDraft): void {
    markUserActivity();
    menuDraft = draft;
    const state = store.get();
    const title = isSelfChat(state, draft.target) ? "Напоминание" : "Отправка";
    const target = { kind: "composer_send", id: draft.target.id } as const;
    const items = sendMenuItems(state, draft);
    store.set((state) => withDialog(state, { kind: "context_menu", payload: { x, y, title, target, items } }));
  }

  function openSendMenu(x: number, y: number): void {
    // The menu is itself kept as the `modal`, so a second request while it is open does nothing
    // and leaves its snapshot alone.
    if (store.get().modal) return;
    const draft = buildSendMenuDraftFromComposer(store.get());
    if (draft) openSendMenuWithDraft(x, y, draft);
    else store.set({ status: CHOOSE_CHAT });
  }

  function openSendScheduleModalWithDraft(draft: SendMenuDraft): void {
    // The caller must have closed the menu first, or this does nothing. Testing for an open dialog
    // before the sign-in check also keeps that check from putting its own dialog over another.
    if (!store.get().modal && requireSignedIn(store)) store.set((state) => withScheduleDialog(state, draft));
  }

  function clearSendMenuDraft(): void {
    menuDraft = null;
  }

  return {
    getSendMenuDraft: () => menuDraft,
    clearSendMenuDraft,
    buildSendMenuDraftFromComposer,
    openSendMenu,
    openSendScheduleModalWithDraft,
  };
}

export type ComposerSendMenuFeature = ReturnType<typeof createComposerSendMenuFeature>;
