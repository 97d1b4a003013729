/*
 * Accepts a directory search answer only while its query matches the parsed text of the search
 * field, then shows the hits and their number.
 */
import { parseDirectorySearchQuery } from "../../../core/format/input/directory-query";
import { asText } from "../../../core/readers";
import type { FrameHandlers } from "../frame-handlers";
import { normalizeSearchResults } from "./search-results";

export const searchHandlers = {
  search_result(frame, { state, patch }) {
    // The user may have typed on while the server was searching.
    if (asText(frame.query) !== parseDirectorySearchQuery(state.searchQuery)?.query) return;
    // The number shown is counted after hits without an id are dropped.
    const searchResults = normalizeSearchResults(frame.results);
    patch({ searchResults, status: searchResults.length ? `Найдено: ${searchResults.length}` : "Ничего не найдено" });
  },
} satisfies FrameHandlers;
