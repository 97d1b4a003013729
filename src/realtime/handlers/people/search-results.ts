import type { UserSearchResult } from "../../../core/model/directory";
import { asFlag, asList, asRecord, asText } from "../../../core/readers";

const RESULT_FLAGS = ["online", "friend", "group", "board"] as const;

function readSearchResult(value: unknown): UserSearchResult {
  const record = asRecord(value);
  const result: UserSearchResult = { id: asText(record.id) };
  for (const flag of RESULT_FLAGS) if (record[flag] !== undefined) result[flag] = asFlag(record[flag]);
  return result;
}

/** The hits of a directory search. A flag that the server left out stays absent: unknown is not false. */
export function normalizeSearchResults(results: unknown): UserSearchResult[] {
  return asList(results)
    .map(readSearchResult)
    .filter((result) => result.id);
}
