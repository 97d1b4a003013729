/** The newest read message of a conversation; at least one field is set, and both only ever rise. */
export interface LastReadMark {
  id?: number;
  /** Seconds since the epoch. */
  ts?: number;
}

/** Never empty: without selected messages the selection is null. */
export interface ChatSelection {
  key: string;
  /** Message keys, in the order of selection. */
  ids: string[];
}

export type ChatSearchFilter = "all" | "media" | "files" | "links" | "music" | "voice";

export type ChatSearchCounts = Record<ChatSearchFilter, number>;

export function emptyChatSearchCounts(): ChatSearchCounts {
  return { all: 0, media: 0, files: 0, links: 0, music: 0, voice: 0 };
}

/** What every operation that closes or resets the in-chat search writes. */
export const CLOSED_CHAT_SEARCH = {
  chatSearchOpen: false,
  chatSearchResultsOpen: false,
  chatSearchQuery: "",
  chatSearchDate: "",
  chatSearchFilter: "all" as const,
  chatSearchHits: [],
  chatSearchPos: 0,
  chatSearchCounts: emptyChatSearchCounts(),
};

export const CHAT_SEARCH_FILTERS: readonly { id: ChatSearchFilter; label: string }[] = [
  { id: "all", label: "Все" },
  { id: "media", label: "Медиа" },
  { id: "files", label: "Файлы" },
  { id: "links", label: "Ссылки" },
  { id: "music", label: "Музыка" },
  { id: "voice", label: "Голос" },
];
