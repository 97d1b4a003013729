/*
 * Checks the text the user wants to send, then either saves it as an edit or makes it a message. A
 * new message becomes a line in the chat and an entry in the outbox under one `localId`, whether
 * the socket took it at once or it has to wait. `sendChat` makes the checks and builds the entry,
 * `post` tries the socket and records the result in the store, and `clearComposer` runs last. A
 * refusal changes neither the composer nor the outbox.
 */
import { CHOOSE_CHAT, requireSignedIn } from "../../../core/guards";
import type { AppState } from "../../../core/model/app-state";
import { conversationKey } from "../../../core/model/chat-target";
import type { EditingState, OutboxEntry, SendChatOptions } from "../../../core/model/composer";
import type { Send } from "../../../core/model/frames/gateway-message";
import { findLengthProblem } from "../../../core/model/message";
import { canAskServer } from "../../../core/model/state/account/online";
import { helperDraftToRef } from "../../../core/model/state/helper-draft";
import { getSelectedTarget, selectedConversationKey } from "../../../core/model/state/selected-chat";
import { nowSeconds } from "../../../core/platform/clock";
import { asPositiveInteger } from "../../../core/readers";
import type { Store } from "../../../core/store";
import { upsertConversationMessage } from "../../../persistence/messages/merge-messages";
import { newLocalId } from "../../../persistence/messages/message-ids";
import { hasBacklog } from "../../../persistence/outbox/drain-plan";
import { asWritten } from "../../../persistence/outbox/message-stage";
import { sendFrameOf } from "../../../persistence/outbox/outbox-feature";
import { lineOfEntry, type MessageRefs, newestIdIn, refsOf } from "../../../persistence/outbox/outbox-lines";
import { addOutboxEntry, isOnHold } from "../../../persistence/outbox/outbox-records";
import { applyDraftsLocal, applyOutboxLocal } from "../../../persistence/stores/delivery-state";
import { setDraft } from "../../../persistence/stores/drafts";

interface SendChatDependencies {
  store: Store;
  send: Send;
  getComposerText: () => string;
  focusComposer: () => void;
  setComposerText: (text: string) => void;
  markChatAutoScroll: (chatKey: string, waitForHistory: boolean) => void;
  flushSaveOutbox: () => void;
  drainOutbox: () => void;
}

/** The one road by which the user's text becomes a message. */
export function createSendChatFeature(dependencies: SendChatDependencies) {
  const { store, send, getComposerText, setComposerText, focusComposer } = dependencies;

  // Returns the literal false, so that a caller can show the reason and stop in one statement.
  function refuse(status: string): false {
    store.set({ status });
    return false;
  }

  function resetComposer(text: string): void {
    setComposerText(text);
    focusComposer();
  }

  /** The line changes only when the server confirms the edit. */
  function saveEdit(editing: EditingState, text: string): boolean {
    const { key, id } = editing;
    const isThere = store.get().conversations[key]?.some((line) => line.id === id);
    // The connection is checked before the line, so a user who is offline reads about the
    // connection even if the message is gone as well.
    if (!canAskServer(store.get())) return refuse("Нет соединения: нельзя изменить сообщение");
    if (!isThere) return refuse("Нельзя изменить это сообщение");
    // When the socket does not take the frame, `editing` and the composer stay as they are and the
    // new text is not lost.
    if (!send({ type: "message_edit", id, text })) return refuse("Нет соединения: изменения не отправлены");
    // `input` and the composer both go back to the draft that the edit had pushed aside.
    store.set({ status: "Сохраняем изменения…", editing: null, input: editing.prevDraft });
    resetComposer(editing.prevDraft);
    return true;
  }

  // The entry is built without its reply and forward, so `refs` is added to the line, and the
  // frame is made from the two together.
  function post(chatKey: string, waiting: OutboxEntry, refs: MessageRefs): void {
    const before = store.get();
    const lineOf = (entry: OutboxEntry) => ({ ...lineOfEntry(entry, before.selfId ?? ""), ...refs });
    // A message on hold, or one with others waiting before it in its chat, is not offered to the
    // socket, which keeps the order of the chat.
    const mustWait = isOnHold(waiting) || hasBacklog(before, chatKey);
    // `send` runs last in the chain and so is skipped for a message that must wait or a user who
    // is not signed in yet. If it answers false, the entry simply stays queued.
    const written =
      !mustWait && before.authed && send(sendFrameOf(waiting, lineOf(waiting)), { localId: waiting.localId, chatKey });
    // The newest id is taken from `before`, the state as it was before this message's own line is
    // added. A written entry becomes "sending" with one attempt; otherwise `waiting` is stored
    // unchanged.
    const entry = written ? asWritten(waiting, Date.now(), newestIdIn(before, chatKey)) : waiting;

    dependencies.markChatAutoScroll(chatKey, false);
    // The line and the entry appear in one update, so no reader of the store sees one without the
    // other. The status changes just for a message that waits.
    store.set((state) => ({
      ...applyOutboxLocal(
        upsertConversationMessage(state, chatKey, lineOf(entry)),
        addOutboxEntry(state.outbox, chatKey, entry),
      ),
      status: written ? state.status : waitingText(entry, state),
    }));
    // Without delay: the composer is about to forget the text, and another tab may be the one to send it.
    // At the end of the turn, so that a forward of many messages is one write.
    queueMicrotask(dependencies.flushSaveOutbox);
    if (mustWait) dependencies.drainOutbox();
  }

  /**
   * What was written while a dialog sent the text stays: in the chat that a clicked notification has opened beneath it,
   * or in this one, from another tab.
   */
  function clearComposer(chatKey: string, sent: string): void {
    const before = store.get();
    const isOpenChat = chatKey === selectedConversationKey(before);
    const held = isOpenChat ? getComposerText() : (before.drafts[chatKey] ?? "");
    // The text is removed if it is still what was sent: "hi \n" is trimmed to "hi" and cleared,
    // while "hi there" is kept whole. After a forward without a comment the composer is empty
    // anyway, so it does not matter that `sent` was the preview.
    const left = held.trimEnd() === sent ? "" : held;
    // For a chat that is not open just the stored draft changes; the visible composer, its reply
    // and its forward belong to another chat.
    if (isOpenChat) resetComposer(left);
    store.set((state) => ({
      ...applyDraftsLocal(state, setDraft(state.drafts, chatKey, left)),
      ...(isOpenChat && { input: left, replyDraft: null, forwardDraft: null }),
    }));
  }

  /** Answers whether the text was taken: sent, queued, or saved as an edit. */
  function sendChat(options: SendChatOptions = {}): boolean {
    const state = store.get();
    const target = options.target ?? getSelectedTarget(state);
    const chatKey = target ? conversationKey(target) : "";
    const { reply, forward } = resolveHelperDrafts(state, chatKey, options);
    const typed = (options.text ?? getComposerText()).trimEnd();
    // The first text that is not blank wins: what was typed, then the forwarded text, then its
    // preview. A forwarded photo with text "" and preview "Фото: a.png" is thus sent as "Фото:
    // a.png".
    const text = typed || forward?.text?.trimEnd() || forward?.preview.trimEnd();
    // A time that is not a positive integer becomes null and is refused below. Whether it lies in
    // the future is not checked here.
    const scheduleAt = options.mode === "schedule" ? asPositiveInteger(options.scheduleAt) : null;

    if (!text) return false;
    const problem = findLengthProblem(text);
    if (problem) return refuse(problem);
    // Signing in comes before the choice of a chat, so a signed-out user without a chat is asked
    // to sign in first.
    if (!requireSignedIn(store)) return false;
    if (!target) return refuse(CHOOSE_CHAT);
    if (options.mode === "schedule" && !scheduleAt) return refuse("Некорректная дата отправки");
    // A forward or a scheduled post that lands in the chat must not overwrite the message being edited there.
    const leavesComposer = options.preserveComposer && options.text !== undefined;
    if (state.editing?.key === chatKey && !leavesComposer) return saveEdit(state.editing, typed);

    // The entry starts out as waiting, and `post` replaces it if the socket takes the message.
    // `ts` counts seconds, whereas `scheduleAt` is in milliseconds like `Date.now()`.
    // "when_online" has an effect in a personal chat alone; for a room the flag is left out.
    const entry: OutboxEntry = {
      localId: newLocalId(),
      ts: nowSeconds(),
      text,
      ...(target.kind === "dm" ? { to: target.id } : { room: target.id }),
      ...(options.mode === "when_online" && target.kind === "dm" && { whenOnline: true }),
      ...(options.silent && { silent: true }),
      ...(scheduleAt && { scheduleAt }),
      status: "queued",
      attempts: 0,
      lastAttemptAt: 0,
    };
    post(
      chatKey,
      entry,
      refsOf({ reply: reply && helperDraftToRef(reply), forward: forward && helperDraftToRef(forward) }),
    );
    // Clearing follows `post`, so the message is in the store before the composer lets go of its
    // text.
    if (!options.preserveComposer) clearComposer(chatKey, text);
    return true;
  }

  return { sendChat };
}

export type SendChatFeature = ReturnType<typeof createSendChatFeature>;

/** A draft counts only in its own chat, except a forward that is handed over together with its destination. */
function resolveHelperDrafts(state: AppState, chatKey: string, options: SendChatOptions) {
  // The defaults apply to undefined but not to null: a caller that passes null asks for no reply,
  // and one that leaves the option out gets the composer's.
  const { replyDraft = state.replyDraft, forwardDraft = state.forwardDraft } = options;
  const isAddressed = options.forwardDraft && options.target;
  return {
    reply: replyDraft?.key === chatKey ? replyDraft : null,
    forward: isAddressed || forwardDraft?.key === chatKey ? forwardDraft : null,
  };
}

/**
 * A message on hold gets the text for its own reason even when offline. The connection is named
 * just for one that would otherwise have gone at once.
 */
function waitingText({ scheduleAt, whenOnline }: OutboxEntry, { conn }: AppState): string {
  if (scheduleAt) return "Сообщение запланировано";
  if (whenOnline) return "Сообщение будет отправлено, когда контакт в сети";
  return conn === "connected" ? "Сообщение в очереди" : "Нет соединения: сообщение в очереди";
}
