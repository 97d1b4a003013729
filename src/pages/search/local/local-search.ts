/*
 * Answers one query from the friends, rooms and conversations in the state. `runLocalSearch` picks
 * out the parts that matter and passes them through two memories: one keeps the directory object
 * stable, the other keeps the last result. On a miss, `search` parses the query, ranks the three
 * chat lists, collects the history hits, and cuts the lists only after counting them.
 */
import { parseChatSearchQuery } from "../../../chat/search/search-query";
import type { AppState } from "../../../core/model/app-state";
import type { ChatSearchFilter } from "../../../core/model/chat-view";
import { memoizeLast } from "../../../core/same-inputs";
import type { SearchState } from "../search-state";
import { findHistoryHits, type SearchHit } from "./history-hits";
import { type ChatHit, rankChats } from "./rank-chats";
import { createSearchLabels, type Directory } from "./search-labels";

/**
 * The cuts come after sorting, so the best chats and the newest messages remain.
 */
const SEARCH_CONTACTS_LIMIT = 60;
const SEARCH_ROOMS_LIMIT = 40;
const SEARCH_HISTORY_LIMIT = 200;

export interface LocalSearchResult {
  contacts: ChatHit[];
  groups: ChatHit[];
  boards: ChatHit[];
  history: SearchHit[];
  /** The numbers of matches before the lists were cut; so are `historyCounts`. */
  totals: Record<"contacts" | "groups" | "boards" | "history", number>;
  historyCounts: Record<ChatSearchFilter, number>;
}

/**
 * A hit with several flags is counted under each, so the kinds can add up to more than `all`; a
 * hit without flags counts only there.
 */
function countByKind(hits: readonly SearchHit[]): LocalSearchResult["historyCounts"] {
  const counts = { all: hits.length, media: 0, files: 0, links: 0, music: 0, voice: 0 };
  for (const { flags } of hits) for (const flag of flags) counts[flag] += 1;
  return counts;
}

function search(rawQuery: string, day: string, directory: Directory, conversations: AppState["conversations"]) {
  const query = parseChatSearchQuery(rawQuery);
  const labels = createSearchLabels(directory);
  // Chats are ranked by the free text alone; the sender, hashtags and day narrow only the history.
  const rank = (entries: readonly { id: string }[], labelOf: typeof labels.searchPeerLabel) =>
    rankChats(
      entries.map(({ id }) => labelOf(id)),
      query.text,
    );

  // Only friends are listed as contacts. A person known just from `profiles` can still be named as
  // a sender.
  const contacts = rank(directory.friends, labels.searchPeerLabel);
  const groups = rank(directory.groups, labels.searchRoomLabel);
  const boards = rank(directory.boards, labels.searchRoomLabel);
  const history = findHistoryHits(conversations, query, day, labels);
  return {
    contacts: contacts.slice(0, SEARCH_CONTACTS_LIMIT),
    groups: groups.slice(0, SEARCH_ROOMS_LIMIT),
    boards: boards.slice(0, SEARCH_ROOMS_LIMIT),
    history: history.slice(0, SEARCH_HISTORY_LIMIT),
    totals: { contacts: contacts.length, groups: groups.length, boards: boards.length, history: history.length },
    historyCounts: countByKind(history),
  };
}

/** Searches what the client already holds, and answers from memory until the query or the data change. */
export function createLocalSearch() {
  const searchOnce = memoizeLast(search);
  // Without this memory each call would build a new directory object, and `searchOnce` would never
  // recognise its inputs.
  const directoryOf = memoizeLast(
    (
      friends: Directory["friends"],
      profiles: Directory["profiles"],
      groups: Directory["groups"],
      boards: Directory["boards"],
    ) => ({ friends, profiles, groups, boards }),
  );

  return function runLocalSearch(state: SearchState, day: string): LocalSearchResult {
    const directory = directoryOf(state.friends, state.profiles, state.groups, state.boards);
    // Trimmed before the lookup, so "news " gets the answer kept for "news".
    return searchOnce(state.searchQuery.trim(), day, directory, state.conversations);
  };
}
