import type { ChatMessage } from "../../core/model/message";
import type { HistoryResult } from "./history-result";

type LineChange = (line: ChatMessage) => ChatMessage;
export type PageName = Pick<HistoryResult, "key" | "beforeId" | "preview">;

/** More than can come while a page is under way. */
const MAX_CHANGES = 500;

export const pageNameOf = ({ key, beforeId, preview }: PageName) => `${key} ${beforeId} ${preview}`;

/**
 * The edits, reactions and deletions that the server tells live. They can overtake a page of history which was written
 * before them, and which would undo them. They can even overtake the new message that they belong to.
 */
export function createLiveChanges() {
  const deletedIds = new Set<number>();
  /** The latest of the present connection, numbered in the order of their arrival. */
  let changes: { number: number; id: number; change: LineChange }[] = [];
  let changeCount = 0;
  /** How many changes had come when a page was asked for. This tab doesn't know that of the pages of other tabs. */
  const knownWhenAsked = new Map<string, number>();

  return {
    onPageAsked: (page: PageName): void => void knownWhenAsked.set(pageNameOf(page), changeCount),

    noteChange(id: number, change: LineChange): void {
      changes = [...changes.slice(1 - MAX_CHANGES), { number: changeCount++, id, change }];
    },

    noteDeletions: (ids: Iterable<number>): void => {
      for (const id of ids) deletedIds.add(id);
    },

    /** The rows of an answer, without the deleted messages, and with all changes that came after the request. */
    withLiveChanges(answer: PageName, rows: readonly ChatMessage[]): ChatMessage[] {
      const known = knownWhenAsked.get(pageNameOf(answer)) ?? 0;
      const news = changes.filter(({ number }) => number >= known);
      const update = (row: ChatMessage) =>
        news.reduce((line, { id, change }) => (id === line.id ? change(line) : line), row);
      return rows.filter(({ id }) => !id || !deletedIds.has(id)).map(update);
    },

    /** Every page of the next connection is asked for after these changes. */
    forgetConnection(): void {
      changes = [];
      knownWhenAsked.clear();
    },

    /** What one user has cleared for themselves is still there for the next one. */
    forgetUser: (): void => deletedIds.clear(),
  };
}
