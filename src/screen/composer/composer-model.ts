import { SELF_LABEL } from "../../core/format/labels";
import { NO_CONNECTION } from "../../core/guards";
import type { AppState } from "../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../core/model/chat-target";
import { appMsgMaxLen } from "../../core/model/message";
import { findFriend } from "../../core/model/state/account/contacts";
import { POSTING_BANNED } from "../../core/model/state/account/posting-rights";
import { findRoom } from "../../core/model/state/account/rooms";

const NEAR_LIMIT_MARGIN = 200;

function writeBlockReason(state: AppState, target: ChatTarget): string | null {
  const { conn, selfId } = state;
  if (conn !== "connected") return NO_CONNECTION;
  if (!selfId) return null;
  if (target.kind === "group") {
    const group = findRoom(state, "group", target.id);
    if (group?.owner_id !== selfId && group?.post_banned?.includes(selfId)) return POSTING_BANNED;
  }
  if (target.kind === "board") {
    // A board whose owner is not known yet counts as the user's own.
    const owner = findRoom(state, "board", target.id)?.owner_id;
    if (owner && owner !== selfId) return "На доске пишет только владелец";
  }
  return null;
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

export function getComposerPeerLabel(state: AppState, id: string): string {
  if (!id) return "";
  if (id === state.selfId) return SELF_LABEL;
  const friend = findFriend(state, id);
  const profile = state.profiles[id];
  const handle = friend?.handle || profile?.handle;
  return friend?.display_name || profile?.display_name || (handle ? handle.replace(/^@?/, "@") : id);
}
