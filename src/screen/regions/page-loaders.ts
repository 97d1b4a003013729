import type { PageHandle } from "../../core/layout/page-handle";
import type { AppActions } from "../../core/model/app-actions";
import type { PageName } from "../../core/model/app-state";
import type { ChatKind } from "../../core/model/chat-target";

type PageLoader = () => Promise<PageHandle>;

const unwired = (page: string) => () => Promise.reject(new Error(page));

/** The pages of the main area, each fetched when it is first opened. */
export function mainPageLoaders(_actions: AppActions): Record<Exclude<PageName, "main">, PageLoader> {
  return {
    help: unwired("help"),
    group_create: unwired("group_create"),
    board_create: unwired("board_create"),
    profile: unwired("profile"),
    sessions: unwired("sessions"),
    user: unwired("user"),
    group: unwired("group"),
    board: unwired("board"),

    search: unwired("search"),

    files: unwired("files"),
  };
}

/** The right panel has page objects of its own: opening a page never moves the panel's. */
export function panelPageLoaders(_actions: AppActions): Record<ChatKind, PageLoader> {
  return {
    dm: unwired("user"),
    group: unwired("group"),
    board: unwired("board"),
  };
}
