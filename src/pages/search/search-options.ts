/*
 * Names the callbacks the search page may use: a chosen part of the app's actions, and two of its
 * own for the query as typed and as submitted.
 */
import type { AppActions } from "../../core/model/app-actions";

type SharedActions = Pick<
  AppActions,
  | "onSelectTarget"
  | "onOpenHistoryHit"
  | "onSearchHistoryForward"
  | "onSearchHistoryDelete"
  | "onSearchPinToggle"
  | "onSearchServerForward"
  | "onAuthRequest"
  | "onAuthAccept"
  | "onAuthDecline"
  | "onAuthCancel"
  | "onGroupJoin"
  | "onBoardJoin"
>;

export interface SearchPageOptions extends SharedActions {
  onQueryChange: (query: string) => void;
  onSubmit: (query: string) => void;
}
