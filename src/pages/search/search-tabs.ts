/*
 * Decides which tabs and message filters the search page offers, which results belong to each tab
 * and what counts they carry. Apart from chats and channels, a tab's id is itself a message
 * filter, which lets the local history counts be looked up by tab.
 */
import { CHAT_SEARCH_FILTERS, type ChatSearchFilter } from "../../core/model/chat-view";
import type { UserSearchResult } from "../../core/model/directory";
import type { LocalSearchResult } from "./local/local-search";
import type { CountedTab } from "./tab-row";

const SEARCH_TABS = [
  { id: "chats", label: "Чаты" },
  { id: "channels", label: "Каналы" },
  { id: "media", label: "Медиа" },
  { id: "links", label: "Ссылки" },
  { id: "files", label: "Файлы" },
  { id: "music", label: "Музыка" },
  { id: "voice", label: "Голос" },
] as const;

export type SearchTab = (typeof SEARCH_TABS)[number]["id"];

/**
 * Boards go to the channels tab and everything else to chats, so the remaining tabs get an empty
 * list.
 */
export function serverResultsOn(tab: SearchTab, results: readonly UserSearchResult[]): UserSearchResult[] {
  return results.filter(({ board }) => tab === (board ? "channels" : "chats"));
}

/** Which messages a tab lists; null for the one that lists none. */
export function historyFilterOn(tab: SearchTab, chosen: ChatSearchFilter): ChatSearchFilter | null {
  if (tab === "channels") return null;
  return tab === "chats" ? chosen : tab;
}

/** The chats tab, and every other one that has something to show. */
export function visibleTabs(local: LocalSearchResult, results: readonly UserSearchResult[]): CountedTab<SearchTab>[] {
  const { contacts, groups, boards, history } = local.totals;
  // The two overrides follow the spread so that they win. With 2 contacts, 1 group and 5 messages,
  // chats counts 8 before server results are added.
  const localCounts = { ...local.historyCounts, chats: contacts + groups + history, channels: boards };
  const countOf = (tab: SearchTab) => localCounts[tab] + serverResultsOn(tab, results).length;
  const tabs = SEARCH_TABS.map((tab) => ({ ...tab, count: countOf(tab.id) }));
  return tabs.filter(({ id, count }) => id === "chats" || count > 0);
}

export function historyFilters({ historyCounts }: LocalSearchResult): CountedTab<ChatSearchFilter>[] {
  // Without messages there are no filters at all; otherwise an empty filter stays listed but
  // disabled.
  if (historyCounts.all === 0) return [];
  return CHAT_SEARCH_FILTERS.map(({ id, label }) => {
    const count = historyCounts[id];
    return { id, label, count, disabled: count === 0 };
  });
}
