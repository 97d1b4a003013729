/*
 * Turns the reason codes of a refused room operation into the Russian text that the user reads.
 * Small fragments of codes and texts are spread into one table per operation. Where groups and
 * boards differ in wording or in codes, the table has a branch for each room kind, and a handler
 * picks its branch by indexing with the kind.
 */
import type { RoomKind } from "../../../core/model/chat-target";
import type { ReasonTexts } from "../results";

/**
 * A `Record` over the kinds makes a table without one of its branches a compile error.
 */
type ByRoomKind = Record<RoomKind, ReasonTexts>;

const ACCESS = { not_authenticated: "Нужно авторизоваться", rate_limited: "Слишком часто. Попробуйте позже" };
const BAD_ARGS = { bad_args: "Некорректные данные" };
const BAD_GROUP_ID = { bad_gid: "Некорректный ID чата" };
const BAD_BOARD_ID = { bad_id: "Некорректный ID доски" };
const LONG_NAME = { name_too_long: "Название слишком длинное" };
const LONG_INFO = { description_too_long: "Описание слишком длинное", rules_too_long: "Правила слишком длинные" };
const ONLY_OWNER_ADDS = "Только владелец может добавлять участников";

/**
 * No two fragments spread together share a code, so their order does not matter; with a shared
 * code, the later text would win.
 */
const CREATE = { ...ACCESS, ...LONG_NAME, ...LONG_INFO };
const RENAME = { ...ACCESS, ...BAD_ARGS, ...LONG_NAME };
const SET_INFO = { ...ACCESS, ...LONG_INFO, forbidden_or_not_found: "Только владелец может менять информацию" };

export const CREATE_REFUSALS: ByRoomKind = {
  group: { ...CREATE, empty_name: "Введите название чата" },
  board: {
    ...CREATE,
    empty_name: "Введите название доски",
    handle_invalid: "Некорректный хэндл",
    handle_taken: "Хэндл уже занят",
  },
};

export const RENAME_REFUSALS: ByRoomKind = {
  group: { ...RENAME, forbidden_or_not_found: "Только владелец может переименовать чат" },
  board: { ...RENAME, forbidden_or_not_found: "Только владелец может переименовать доску" },
};

export const SET_INFO_REFUSALS: ByRoomKind = {
  group: { ...SET_INFO, ...BAD_GROUP_ID },
  board: { ...SET_INFO, ...BAD_BOARD_ID },
};

export const ADD_REFUSALS: ByRoomKind = {
  group: { ...BAD_GROUP_ID, not_found: "Чат не найден", forbidden: ONLY_OWNER_ADDS },
  board: {
    ...BAD_BOARD_ID,
    forbidden_or_not_found: ONLY_OWNER_ADDS,
    no_members: "Не найдено подходящих пользователей",
  },
};

/**
 * One table serves both kinds, since no text here names a chat or a board.
 */
export const REMOVE_REFUSALS: ReasonTexts = {
  ...BAD_ARGS,
  forbidden_or_not_found: "Только владелец может удалять участников",
  no_members: "Не найдено подходящих участников",
};

export const WRITE_RIGHT_REFUSALS: ReasonTexts = {
  ...BAD_ARGS,
  forbidden_or_not_found: "Только владелец может менять права",
  not_in_group: "Пользователь не найден в чате",
};
