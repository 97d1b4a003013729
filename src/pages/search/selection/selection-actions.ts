/*
 * Builds the actions offered for ticked search results, each pairing a label with a call into the
 * page's options. Messages and server results get separate lists, and both begin with a jump to
 * the result when exactly one is ticked and can be opened.
 */
import { formatChatSearchQuery, parseChatSearchQuery } from "../../../chat/search/search-query";
import { conversationKey } from "../../../core/model/chat-target";
import { wordsAsFound } from "../local/history-hits";
import { SERVER_REQUESTS, type ServerResultClass } from "../results/server-results";
import type { SearchPageOptions } from "../search-options";
import type { SearchState } from "../search-state";
import type { LocatedHit } from "./selection";

/**
 * The selection bar finds a pressed button's action by its label, so labels within one list must
 * differ.
 */
export interface SelectionAction {
  label: string;
  danger?: true;
  run: () => void;
}

/** Opens the chat at the message, with the in-chat search set to what was found. */
export function openHistoryHit(
  options: SearchPageOptions,
  state: SearchState,
  { target, idx, message }: LocatedHit,
): void {
  // Only the text of the query is replaced, by the words as this message has them; the other
  // parsed parts carry over.
  const query = parseChatSearchQuery(state.searchQuery);
  options.onOpenHistoryHit(target, formatChatSearchQuery({ ...query, text: wordsAsFound(message, query.text) }), idx);
}

function soleItem<Item>(items: readonly Item[]): Item | undefined {
  return items.length === 1 ? items[0] : undefined;
}

/**
 * Three items give "Закрепить (3)", a single one leaves the label bare.
 */
function counted(label: string, items: readonly unknown[]): string {
  return items.length > 1 ? `${label} (${items.length})` : label;
}

export function historyActions(options: SearchPageOptions, state: SearchState, selected: readonly LocatedHit[]) {
  // Each idx is a position in the conversation as it stood in the state passed in, so these
  // actions belong to that draw.
  const hits = selected.map(({ target, idx }) => ({ target, idx }));
  const sole = soleItem(selected);
  const actions: SelectionAction[] = [
    { label: "Переслать", run: () => options.onSearchHistoryForward(hits) },
    { label: "Удалить у меня", danger: true, run: () => options.onSearchHistoryDelete(hits, "local") },
    { label: "Удалить у всех", danger: true, run: () => options.onSearchHistoryDelete(hits, "remote") },
  ];
  if (sole) actions.unshift({ label: "Перейти", run: () => openHistoryHit(options, state, sole) });
  return actions;
}

function pinActions(
  options: SearchPageOptions,
  state: SearchState,
  hits: readonly ServerResultClass[],
): SelectionAction[] {
  // Results that cannot be opened are left out of both the call and the count: with 3 ticked and 2
  // that open, the label ends in (2).
  const targets = hits.filter(({ canOpen }) => canOpen).map(({ target }) => target);
  // The empty case has to leave here, because every() is true for an empty list and would offer to
  // unpin nothing.
  if (!state.selfId || targets.length === 0) return [];
  // One unpinned target among several is enough for the label to say pin.
  const allPinned = targets.every((target) => state.pinned.includes(conversationKey(target)));
  return [
    { label: counted(allPinned ? "Открепить" : "Закрепить", targets), run: () => options.onSearchPinToggle(targets) },
  ];
}

function requestActions(options: SearchPageOptions, hits: readonly ServerResultClass[]): SelectionAction[] {
  // One button for each obstacle found among the ticked results, covering just the results that
  // have it; an empty array makes flatMap skip the rest.
  return SERVER_REQUESTS.flatMap(({ obstacle, label, action }) => {
    const concerned = hits.filter((hit) => hit.obstacle === obstacle);
    function run(): void {
      for (const { target } of concerned) options[action](target.id);
    }
    return concerned.length > 0 ? { label: counted(label, concerned), run } : [];
  });
}

export function serverActions(options: SearchPageOptions, state: SearchState, hits: readonly ServerResultClass[]) {
  const sole = soleItem(hits);
  const results = hits.map(({ result }) => result);
  const actions = [...pinActions(options, state, hits), ...requestActions(options, hits)];
  if (sole?.canOpen) actions.unshift({ label: "Перейти", run: () => options.onSelectTarget(sole.target) });
  if (hits.length > 0) actions.push({ label: "Переслать ID", run: () => options.onSearchServerForward(results) });
  return actions;
}
