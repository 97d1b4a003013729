import { parseDirectorySearchQuery } from "../../../core/format/directory-query";
import type { UserSearchResult } from "../../../core/model/directory";
import { asFlag, asList, asRecord, asText } from "../../../core/readers";
import type { FrameHandlers } from "../frame-handlers";

const RESULT_FLAGS = ["online", "friend", "group", "board"] as const;

export const searchHandlers = {
  search_result(frame, { state, patch }) {
    // The user may have typed on while the server was searching.
    if (asText(frame.query) !== parseDirectorySearchQuery(state.searchQuery)?.query) return;
    const searchResults = asList(frame.results)
      .map(readSearchResult)
      .filter((result) => result.id);
    patch({ searchResults, status: searchResults.length ? `Найдено: ${searchResults.length}` : "Ничего не найдено" });
  },
} satisfies FrameHandlers;

function readSearchResult(value: unknown): UserSearchResult {
  const record = asRecord(value);
  const result: UserSearchResult = { id: asText(record.id) };
  for (const flag of RESULT_FLAGS) if (record[flag] !== undefined) result[flag] = asFlag(record[flag]);
  return result;
}
