/*
 * Moves the app from one chat to another, or to none. Both moves first commit the last keystrokes,
 * then clear what belongs to the open chat through the same state function. Entering a chat builds
 * on that cleared state and adds the draft or waiting edit of the new one. The new state is stored
 * in a single step, and the saving of the target, the history request, the read receipt and the
 * focus come after it.
 */
import type { MediaQueries } from "../../core/layout/media-queries";
import type { AppState } from "../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../core/model/chat-target";
import { CLOSED_CHAT_SEARCH } from "../../core/model/chat-view";
import { rightPanelTargetFor } from "../../core/model/state/right-panel";
import { getSelectedTargetAllowingMenu } from "../../core/model/state/selected-chat";
import { withListOfChat } from "../../core/model/state/sidebar";
import { saveLastActiveTarget } from "../../core/platform/last-active-target";
import { withoutEntry } from "../../core/records";
import type { Store } from "../../core/store";
import { applyConversationLimits } from "./conversation-limits";

/** Lets the sidebar start to slide away before the on-screen keyboard comes up. */
const TOUCH_FOCUS_DELAY_MS = 90;

interface ChatTargetSelectionOptions {
  store: Store;
  input: HTMLTextAreaElement;
  media: Pick<MediaQueries, "coarsePointerMq" | "anyFinePointerMq" | "hoverMq">;
  closeEmojiPopover: () => void;
  closeMobileSidebar: (options?: { suppressStickBottomRestore: boolean }) => void;
  openNarrowSidebar: () => void;
  /** Puts the last keystrokes into the chat's draft. */
  commitInputUpdate: () => void;
  setComposerText: (text: string) => void;
  scheduleFocusComposer: () => void;
  markChatAutoScroll: (key: string, waitForHistory: boolean) => void;
  requestHistory: (target: ChatTarget, options: { prefetchBefore: boolean }) => void;
  maybeSendMessageRead: (peerId: string) => void;
}

/**
 * Sets an unfinished edit aside under the key of its own chat, with the text of the input. That
 * text comes from the state and not from the field, so the keystrokes must be committed before
 * this runs.
 */
function leaveChat(state: AppState): AppState {
  const { editing, input: text, waitingEdits } = state;
  return {
    ...state,
    ...CLOSED_CHAT_SEARCH,
    page: "main",
    selected: null,
    rightPanel: null,
    input: "",
    editing: null,
    waitingEdits: editing ? { ...waitingEdits, [editing.key]: { id: editing.id, text } } : waitingEdits,
    replyDraft: null,
    forwardDraft: null,
    chatSelection: null,
    boardComposerOpen: false,
    // What went wrong in one chat would read as if it had in the next. A lost connection concerns them all.
    status: state.authed ? "" : state.status,
  };
}

/**
 * Reads the reply, the forward, the right panel and the board composer from the old state, since
 * leaveChat has already cleared them. A reply stays only if it belongs to this chat, while a
 * forward is moved to it.
 */
function enterChat(state: AppState, target: ChatTarget): AppState {
  const key = conversationKey(target);
  const between = leaveChat(state);
  const draft = state.drafts[key] ?? "";
  // Taken from the cleared state, which also holds an edit that leaveChat has only just set aside.
  // An edit's text goes before the draft, which is kept as prevDraft meanwhile.
  const edit = between.waitingEdits[key];
  return {
    ...applyConversationLimits(withListOfChat(between, target), key),
    selected: target,
    input: edit?.text ?? draft,
    editing: edit ? { key, id: edit.id, prevDraft: draft } : null,
    waitingEdits: withoutEntry(between.waitingEdits, key),
    rightPanel: rightPanelTargetFor(state, target),
    replyDraft: state.replyDraft?.key === key ? state.replyDraft : null,
    forwardDraft: state.forwardDraft && { ...state.forwardDraft, key },
    boardComposerOpen: state.boardComposerOpen && target.kind === "board",
  };
}

export function createChatTargetSelectionFeature({ store, input, media, ...effects }: ChatTargetSelectionOptions) {
  function focusComposer(hadFocus: boolean): void {
    const touchOnly = media.coarsePointerMq.matches && !media.anyFinePointerMq.matches && !media.hoverMq.matches;
    // With the focus already in the field there is no delay.
    if (touchOnly && !hadFocus) setTimeout(effects.scheduleFocusComposer, TOUCH_FOCUS_DELAY_MS);
    else effects.scheduleFocusComposer();
  }

  function switchTo(target: ChatTarget): void {
    // Has to come before the snapshot below, or the draft that leaves with the old chat would lack
    // the last keystrokes.
    effects.commitInputUpdate();
    const before = store.get();
    const key = conversationKey(target);
    // Waits for history only if none was loaded and the chat has no lines to show yet.
    effects.markChatAutoScroll(key, !before.historyLoaded[key] && !before.conversations[key]?.length);

    // This first run of enterChat only yields the text for the field; the second works on the
    // state as it is when the store is set.
    effects.setComposerText(enterChat(before, target).input);
    store.set((state) => enterChat(state, target));
    // The place that the reader had in the old chat must not be restored in the new one.
    effects.closeMobileSidebar({ suppressStickBottomRestore: true });

    if (before.authed) saveLastActiveTarget(before.selfId ?? before.authRememberedId ?? "", target);
    effects.requestHistory(target, { prefetchBefore: true });
    if (target.kind === "dm") effects.maybeSendMessageRead(target.id);
  }

  function selectTarget(target: ChatTarget): void {
    effects.closeEmojiPopover();
    // Choosing the open chat again must not go through switchTo, which would close its search and
    // set its edit aside.
    const open = getSelectedTargetAllowingMenu(store.get());
    if (open?.kind === target.kind && open.id === target.id) {
      effects.closeMobileSidebar();
      effects.scheduleFocusComposer();
      return;
    }
    // Read before the switch, since focusComposer has to know where the focus was when the user
    // made the choice.
    const hadFocus = document.activeElement === input;
    switchTo(target);
    focusComposer(hadFocus);
  }

  function clearSelectedTarget(): void {
    if (!store.get().selected) return;
    // Committed before the field is emptied, or the unsent text would be lost.
    effects.commitInputUpdate();
    effects.setComposerText("");
    store.set(leaveChat);
    effects.openNarrowSidebar();
  }

  return { selectTarget, clearSelectedTarget };
}

export type ChatTargetSelectionFeature = ReturnType<typeof createChatTargetSelectionFeature>;
