import { NO_CONNECTION } from "../../core/guards";
import type { AppState } from "../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../core/model/chat-target";
import { appMsgMaxLen } from "../../core/model/message";
import { getPostingRefusal, POSTING_BANNED } from "../../core/model/state/account/posting-rights";
import { findRoom, isRoomOwner } from "../../core/model/state/account/rooms";

const NEAR_LIMIT_MARGIN = 200;

function groupWriteBanned(state: AppState, { kind, id }: ChatTarget): boolean {
  if (kind !== "group" || !state.selfId || isRoomOwner(state, kind, id)) return false;
  return findRoom(state, kind, id)?.post_banned?.includes(state.selfId) ?? false;
}

/** A board whose owner is not known yet counts as the user's own. */
function boardNotOwned(state: AppState, target: ChatTarget): boolean {
  return target.kind === "board" && getPostingRefusal(state, target) !== null;
}

function writeBlockReason(state: AppState, target: ChatTarget): string | null {
  // What a user writes during an outage waits for its end.
  if (!state.authed && state.conn !== "connected") return NO_CONNECTION;
  if (groupWriteBanned(state, target)) return POSTING_BANNED;
  return boardNotOwned(state, target) ? "На доске пишет только владелец" : null;
}

/** What the composer shows and allows, given the chat it stands under (null while hidden) and its live text. */
export function resolveComposerModel(state: AppState, target: ChatTarget | null, rawText: string) {
  const key = target && conversationKey(target);
  const forChat = <Item extends { key: string }>(item: Item | null) => (item?.key === key ? item : null);

  const { length } = rawText.trimEnd();
  const tooLong = length > appMsgMaxLen;
  const editing = forChat(state.editing);
  const reply = editing ? null : forChat(state.replyDraft);
  const forward = editing || reply ? null : forChat(state.forwardDraft);
  const disabledReason = target && writeBlockReason(state, target);
  const canWrite = target !== null && disabledReason === null;
  const boardEditorAvailable = canWrite && target.kind === "board" && !editing;

  return {
    target,
    length,
    tooLong,
    nearLimit: !tooLong && length >= appMsgMaxLen - NEAR_LIMIT_MARGIN,
    /** The text could be sent as it stands. */
    sendable: canWrite && length > 0 && !tooLong,
    editing,
    reply,
    forward,
    selecting: Boolean(forChat(state.chatSelection)?.ids.length),
    disabledReason,
    canWrite,
    boardEditorAvailable,
    boardEditorOpen: boardEditorAvailable && state.boardComposerOpen,
  };
}

export type ComposerModel = ReturnType<typeof resolveComposerModel>;
