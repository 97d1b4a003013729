// The server's answers to what the user does to a group or a board.

import { asName } from "../../../core/bounded-text";
import { formatShortList } from "../../../core/format/short-list";
import type { AppState } from "../../../core/model/app-state";
import type { RoomKind } from "../../../core/model/chat-target";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { findRoom } from "../../../core/model/state/account/rooms";
import { openDialogs, withDialogChanged, withoutDialog } from "../../../core/model/state/dialogs";
import { asFlag, asRecord, asText, asTextList } from "../../../core/readers";
import type { FrameHandler, FrameHandlers } from "../frame-handlers";
import { describeReason, onResult, type ReasonTexts } from "../results";
import { appendRoom, mergeRoom, putRoom, readRoomDetails } from "./room-records";
import { ADD_REFUSALS, CREATE_REFUSALS, REMOVE_REFUSALS, RENAME_REFUSALS, SET_INFO_REFUSALS } from "./room-refusals";

const LISTED_MEMBERS_MAX = 3;
const NOBODY_INVITED = "Не найдено подходящих пользователей (существующие + дружба)";

/**
 * These must equal the `kind` of the open dialogs, since `settleAsker` finds the asking dialog by
 * comparing the two.
 */
type RoomDialogKind = "rename" | "members_add" | "members_remove";

interface Outcome {
  status: string;
  /** Keeps the dialog open, with this in its warning line. */
  warning?: string;
}

/**
 * What differs between the dialog operations. `accepted` only words the outcome from the frame;
 * changes to the members and to the dialog are made by `dialogResult`.
 */
interface DialogResult {
  dialog: RoomDialogKind;
  refusal: string;
  reasons: ReasonTexts;
  fallback: string;
  accepted: (frame: GatewayMessage) => Outcome;
}

export const roomResultHandlers = {
  group_create_result: createResult("group", "Чат создан", "Чат не создан", "Не удалось создать чат"),
  board_create_result: createResult("board", "Доска создана", "Доска не создана", "Не удалось создать доску"),

  group_rename_result: renameResult("group", "Чат переименован", "Не удалось переименовать чат"),
  board_rename_result: renameResult("board", "Доска переименована", "Не удалось переименовать доску"),

  group_set_info_result: setInfoResult("group", "Информация чата обновлена"),
  board_set_info_result: setInfoResult("board", "Информация доски обновлена"),

  group_remove_result: removeResult("group", "Удалены из чата"),
  board_remove_result: removeResult("board", "Удалены из доски"),

  group_add_result: dialogResult("group", {
    dialog: "members_add",
    refusal: "Приглашения не отправлены",
    reasons: ADD_REFUSALS.group,
    fallback: "Не удалось отправить приглашения",
    // A success that invited nobody still counts as a warning: the dialog stays open with its
    // text, so the user can pick others. Invited users are not added to the room's members,
    // because `withMembersChanged` reads only `added` and `removed`.
    accepted(frame) {
      const status = describeMembers("Приглашены в чат", frame.invited);
      return status ? { status } : { status: NOBODY_INVITED, warning: NOBODY_INVITED };
    },
  }),
  board_add_result: dialogResult("board", {
    dialog: "members_add",
    refusal: "Добавление не выполнено",
    reasons: ADD_REFUSALS.board,
    fallback: "Не удалось добавить участников",
    // Unlike the group's answer, an empty list gives a plain success text and no warning, so the
    // dialog closes.
    accepted: (frame) => ({ status: describeMembers("Добавлены в доску", frame.added) ?? "Добавление выполнено" }),
  }),

  // The room itself goes with the `group_removed` or `board_removed` that follows.
  group_disband_result: onResult("Чат не удалён", (frame, { patch }) =>
    patch({ status: withDetail("Чат удалён", frame.group_id) }),
  ),
  board_disband_result: onResult("Доска не удалена", (frame, { patch }) =>
    patch({ status: withDetail("Доска удалена", frame.board_id) }),
  ),
} satisfies FrameHandlers;

function withDetail(label: string, value: unknown): string {
  const detail = asName(value);
  return detail ? `${label}: ${detail}` : label;
}

/**
 * Null for an empty list lets each caller choose its own text for "nobody". With two ids the
 * result starts with the label and ": 2 (", then the ids; the count covers all ids, however many
 * the short list shows.
 */
function describeMembers(label: string, value: unknown): string | null {
  const ids = asTextList(value);
  return ids.length ? `${label}: ${ids.length} (${formatShortList(ids, LISTED_MEMBERS_MAX)})` : null;
}

/**
 * Builds the handler for one kind of room. Every answer updates the status line, but the create
 * form is touched only if it is still the open page and still waiting for this kind. An answer
 * that arrives after the user has moved on therefore does not pull them away from where they are.
 */
function createResult(kind: RoomKind, created: string, refusal: string, fallback: string): FrameHandler {
  // For "group" this is "groupCreateMessage". `as const` keeps the literal type, so that the
  // computed key below is checked as a field of the state.
  const messageField = `${kind}CreateMessage` as const;
  return (frame, { state, patch, showRoomList }) => {
    const isAsker = state.page === `${kind}_create` && state.creatingRoom === kind;
    if (!asFlag(frame.ok)) {
      const reason = describeReason(frame, CREATE_REFUSALS[kind], fallback);
      // Spreading `false` adds nothing, so without an asker only the status changes. For the
      // asker, clearing `creatingRoom` ends the wait and the reason appears in the form.
      return patch({ status: `${refusal}: ${reason}`, ...(isAsker && { [messageField]: reason, creatingRoom: null }) });
    }
    const room = readRoomDetails(asRecord(frame[kind]));
    if (!room.id) return;
    // The room is appended to the state as it is when the patch is applied, not to the `state`
    // that the handler was given.
    patch((current) => ({
      ...appendRoom(current, kind, room),
      ...(isAsker && { [messageField]: "", page: "main", creatingRoom: null }),
      status: `${created}: ${room.name || room.id}`,
    }));
    // Comes after the patch, which has added the room and returned the page to "main".
    if (isAsker) showRoomList(kind, room.id);
  };
}

function setInfoResult(kind: RoomKind, updated: string): FrameHandler {
  const apply: FrameHandler = (frame, { patch }) => {
    // The members and the bans are taken out before the merge, so an answer about the room's
    // information does not carry them into the stored record.
    const { members: _members, post_banned: _banned, ...details } = asRecord(frame[kind]);
    // Without a record that has an id there is nothing to merge, and only the status tells of the
    // success.
    if (asText(details.id)) patch((state) => ({ ...mergeRoom(state, kind, details), status: updated }));
    else patch({ status: withDetail(updated, frame[`${kind}_id`]) });
  };
  return onResult("Обновление не выполнено", apply, SET_INFO_REFUSALS[kind], "Не удалось обновить информацию");
}

/** The new name reaches the list with the record that the server sends next. */
function renameResult(kind: RoomKind, renamed: string, fallback: string): FrameHandler {
  return dialogResult(kind, {
    dialog: "rename",
    refusal: "Переименование не выполнено",
    reasons: RENAME_REFUSALS[kind],
    fallback,
    accepted: (frame) => ({ status: withDetail(renamed, frame.name) }),
  });
}

function removeResult(kind: RoomKind, removed: string): FrameHandler {
  return dialogResult(kind, {
    dialog: "members_remove",
    refusal: "Удаление не выполнено",
    reasons: REMOVE_REFUSALS,
    fallback: "Не удалось удалить участников",
    accepted: (frame) => ({ status: describeMembers(removed, frame.removed) ?? "Удаление выполнено" }),
  });
}

/** A result that closes the dialog which asked for it, or writes into its warning line. */
function dialogResult(kind: RoomKind, { dialog, refusal, reasons, fallback, accepted }: DialogResult): FrameHandler {
  // The same reason goes to both places: after the refusal in the status line, and alone in the
  // dialog's warning line.
  function refused(frame: GatewayMessage): Outcome {
    const warning = describeReason(frame, reasons, fallback);
    return { status: `${refusal}: ${warning}`, warning };
  }

  // A message keeps the asking dialog open and is written into it; no message closes it. If the
  // user has already closed the dialog, the state comes back unchanged and only the status line
  // will report the answer.
  function settleAsker(state: AppState, roomId: string, message?: string): AppState {
    // An answer that names no room belongs to whichever such dialog is open.
    const asker = openDialogs(state).find(
      (open) => open.kind === dialog && open.targetKind === kind && (!roomId || open.targetId === roomId),
    );
    if (!asker) return state;
    return message ? withDialogChanged(state, asker, { message }) : withoutDialog(state, asker);
  }

  // The outcome is worded first, from the frame alone. One patch then applies the member changes,
  // settles the dialog on top of that result, and sets the status. A refusal skips the member
  // changes, even if its frame lists some.
  return (frame, { patch }) => {
    const isAccepted = asFlag(frame.ok);
    const roomId = asText(frame[`${kind}_id`]);
    const { status, warning } = isAccepted ? accepted(frame) : refused(frame);
    patch((state) => {
      const next = isAccepted ? withMembersChanged(state, kind, roomId, frame) : state;
      return { ...settleAsker(next, roomId, warning), status };
    });
  };
}

/** The server may send the room's next record without its members. */
function withMembersChanged(state: AppState, kind: RoomKind, id: string, frame: GatewayMessage): AppState {
  const room = findRoom(state, kind, id);
  // A room whose members are not known stays so. A list begun with just the added ids would pass
  // for the complete one.
  if (!room?.members) return state;
  const removed = asTextList(frame.removed);
  // Removal is applied after addition, so an id in both lists ends up outside. The set drops ids
  // that were members already: members a, b with b, c added and a removed give b, c.
  const members = new Set([...room.members, ...asTextList(frame.added)].filter((member) => !removed.includes(member)));
  return putRoom(state, kind, { ...room, members: [...members] });
}
