/*
 * Builds the tables that turn an action name into work for reactions, pinned messages, search,
 * answers and the selection bar. Each group comes from its own factory and shares the same
 * options; the groups for the chat are merged into one table, and the selection bar keeps a
 * separate one. The caller passes a name it has already checked, and the two handle functions look
 * it up and run it. The pinned jump is created once and is both used by the pinned bar and
 * returned to the caller, so the two work on the same instance.
 */
import { CHAT_SEARCH_FILTERS, type ChatSearchFilter } from "../../core/model/chat-view";
import { withDialog } from "../../core/model/state/dialogs";
import { getSelectedChatKey } from "../../core/model/state/selected-chat";
import { copyText } from "../../core/platform/clipboard";
import { type PinnedMessagesUiActions, selectedPins } from "../pins/pinned-actions";
import { createPinnedJump, type PinnedJump, type PinnedJumpOptions } from "../pins/pinned-jump";
import { buildPinnedListMenu } from "../pins/pinned-list";
import { createChatSelectionCopyFeature } from "../selection/selection-copy";
import { createChatSelectionPinFeature } from "../selection/selection-pin";
import { createChatSelectionSendDeleteFeature } from "../selection/selection-send-delete";
import type { ActionHandler, DeferredChatAction, SelectionBarAction } from "./action-names";
import { type AnswerActionOptions, createAnswerActions } from "./answer-actions";
import { createReactionActions, type ReactionActionOptions } from "./reaction-actions";

interface ChatSearchActions {
  openChatSearch: () => void;
  closeChatSearch: () => void;
  stepChatSearch: (step: 1 | -1) => void;
  setChatSearchDate: (date: string) => void;
  setChatSearchFilter: (filter: ChatSearchFilter) => void;
  toggleChatSearchResults: () => void;
  handleSearchResultClick: (row: HTMLButtonElement) => void;
}

/**
 * One options object feeds every factory below, so a field added to one of the extended interfaces
 * becomes a duty of whoever creates these actions.
 */
interface DeferredActionOptions extends ReactionActionOptions, AnswerActionOptions, PinnedJumpOptions {
  pinnedMessagesUiActions: PinnedMessagesUiActions;
  chatSearch: ChatSearchActions;
  handleChatSelectionForward: () => void;
  sendNow: (chatKey: string, localIds: readonly string[]) => void;
}

/**
 * Previous and next share one stepper, with -1 and 1. A filter button whose data-filter matches no
 * known id falls back to "all", so an unknown value never reaches the search. A result that is not
 * a button element is ignored.
 */
function createSearchActions(search: ChatSearchActions) {
  return {
    "chat-search-open": () => search.openChatSearch(),
    "chat-search-close": () => search.closeChatSearch(),
    "chat-search-prev": () => search.stepChatSearch(-1),
    "chat-search-next": () => search.stepChatSearch(1),
    "chat-search-date-clear": () => search.setChatSearchDate(""),
    "chat-search-filter": ({ dataset }: HTMLElement) =>
      search.setChatSearchFilter(CHAT_SEARCH_FILTERS.find(({ id }) => id === dataset.filter)?.id ?? "all"),
    "chat-search-results-toggle": () => search.toggleChatSearchResults(),
    "chat-search-result": (row: HTMLElement) => row instanceof HTMLButtonElement && search.handleSearchResultClick(row),
  };
}

/**
 * These act on the selected chat's pins. Going to a pin has two stages: the bar tries first, and
 * the pinned jump takes over if it reports failure.
 */
function createPinnedBarActions(options: DeferredActionOptions, { jumpToPinnedMessage, endSeek }: PinnedJump) {
  const { store, showToast, pinnedMessagesUiActions: bar } = options;
  return {
    "chat-pinned-prev": () => bar.activatePrevForSelected(),
    "chat-pinned-next": () => bar.activateNextForSelected(),
    "chat-pinned-hide"(): void {
      // The toast depends on the answer, so nothing is announced when no message was unpinned.
      if (bar.unpinActiveForSelected()) showToast("Сообщение откреплено", { kind: "success" });
    },
    "chat-pinned-list"(button: HTMLElement): void {
      const state = store.get();
      // The pressed button is passed along with the state the menu is built from. No payload means
      // no menu, and the open dialog, if there is one, stays as it is.
      const payload = buildPinnedListMenu(state, getSelectedChatKey(state), button);
      if (payload) store.set((state) => withDialog(state, { kind: "context_menu", payload }));
    },
    "chat-pinned-jump"(): void {
      // Ends a seek still under way before a new jump begins, so that an earlier target does not
      // compete with the one just chosen.
      endSeek();
      // A successful jump by the bar gives null and ends here. Otherwise the pins are read from
      // the store afresh, after the bar's attempt, and their key and activeId name the target for
      // the longer way.
      const pins = bar.jumpToActiveForSelected() ? null : selectedPins(store.get());
      if (pins) jumpToPinnedMessage(pins.key, pins.activeId);
    },
  };
}

/**
 * The Record type makes the compiler reject a selection bar name that has no handler.
 */
function createSelectionBarActions(options: DeferredActionOptions): Record<SelectionBarAction, () => void> {
  // The copy feature expects the download function as beginDownload, while the options carry it as
  // beginFileDownload; the added fields come after the spread so that they win.
  const copy = createChatSelectionCopyFeature({ ...options, copyText, beginDownload: options.beginFileDownload });
  const sendDelete = createChatSelectionSendDeleteFeature(options);
  return {
    "chat-selection-forward": options.handleChatSelectionForward,
    "chat-selection-copy": copy.handleChatSelectionCopy,
    "chat-selection-download": copy.handleChatSelectionDownload,
    "chat-selection-send-now": sendDelete.handleChatSelectionSendNow,
    "chat-selection-delete": sendDelete.handleChatSelectionDelete,
    "chat-selection-pin": createChatSelectionPinFeature(options).handleChatSelectionPin,
  };
}

/** What the chat's less busy buttons do. Fetched when the first of them is needed. */
export function createChatSurfaceDeferredActions(options: DeferredActionOptions) {
  // Made before the tables, since the pinned bar takes its functions from it. A second instance
  // would leave the bar's endSeek and the caller's working apart.
  const pinnedJump = createPinnedJump(options);
  const selectionBarActions = createSelectionBarActions(options);
  // With spreads a later group silently replaces an equal name from an earlier one, so names must
  // stay distinct across the groups. The type only checks that none is missing.
  const chatActions: Record<DeferredChatAction, ActionHandler> = {
    ...createReactionActions(options),
    ...createPinnedBarActions(options, pinnedJump),
    ...createSearchActions(options.chatSearch),
    ...createAnswerActions(options),
  };

  return {
    ...pinnedJump,
    // The click's arguments pass through unchanged; handlers that need no control or message
    // simply ignore them.
    handleChatClick: (action: DeferredChatAction, ...click: Parameters<ActionHandler>) => chatActions[action](...click),
    handleSelectionBarClick: (action: SelectionBarAction) => selectionBarActions[action](),
  };
}

export type ChatSurfaceDeferredActions = ReturnType<typeof createChatSurfaceDeferredActions>;
