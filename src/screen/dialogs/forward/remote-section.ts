/*
 * Keeps a section of people found in the directory in step with the search field. A new query
 * shows or hides the section and puts it in its loading state; the answer then adds rows for
 * people not met before and shows just the ones it names. Rows stay in the map as long as the
 * section lives, so `rows` also returns the hidden ones.
 */
import { buildBlock } from "../../../core/dom/build-element";
import { setHidden, setText } from "../../../core/dom/reconcile";
import type { UserSearchResult } from "../../../core/model/directory";
import type { ForwardSearchResult } from "../../../features/member-chips/search-events";
import { buildForwardTargetRow, buildSection, type ForwardTargetRow } from "./forward-rows";
import { type ForwardTarget, isPerson } from "./forward-targets";

interface RemoteSectionOptions {
  /** Whether the person has a row in the chat list. */
  isListed: (userId: string) => boolean;
  describe: (person: UserSearchResult) => ForwardTarget;
}

/** People found in the directory. Their rows are only ever hidden, so a choice outlives the search that led to it. */
export function createRemoteSection({ isListed, describe }: RemoteSectionOptions) {
  const status = buildBlock("forward-empty forward-remote-status hidden");
  const { section, body } = buildSection("В сети", "forward-section-remote hidden", [status], {
    section: "forward-remote-section",
    title: "forward-remote-title",
    body: "forward-remote-body",
  });
  const rows = new Map<string, ForwardTargetRow>();
  let currentQuery: string | null = null;

  // An empty `foundIds` hides all rows, and an empty text hides the status line. Loading ends
  // unless it is asked for again.
  function show(foundIds: readonly string[], statusText: string, loading = false): void {
    for (const [id, { row }] of rows) setHidden(row, !foundIds.includes(id));
    setText(status, statusText);
    setHidden(status, statusText === "");
    section.classList.toggle("is-loading", loading);
  }

  function showLoading(query: string): void {
    // Callers outside can name a query too, and one that is no longer current must not wipe the
    // rows on show.
    if (query === currentQuery) show([], "Поиск в сети…", true);
  }

  /** Null when the search field holds nothing that the directory could find. */
  function setQuery(query: string | null): void {
    if (query === currentQuery) return;
    // Must come before `showLoading`, which compares its query with this one.
    currentQuery = query;
    setHidden(section, query === null);
    if (query === null) show([], "");
    else showLoading(query);
  }

  function applyForwardRemoteResults({ query, results, timeout }: ForwardSearchResult): void {
    // Answers may come late: once `an` has replaced `a` in the field, the answer for `a` is
    // dropped.
    if (query !== currentQuery) return;
    const people = results.filter((result) => isPerson(result) && !isListed(result.id));
    for (const person of people) {
      // A second row for the same person would bring a second check box, cut off from the choice
      // made in the first.
      if (rows.has(person.id)) continue;
      const built = buildForwardTargetRow(describe(person), "forward-row-remote");
      rows.set(person.id, built);
      body.append(built.row);
    }
    // A timeout is mentioned only when there is nobody to show; people who did arrive are listed
    // without a remark.
    const nobodyText = timeout ? "Нет ответа от сервера" : "Ничего не найдено";
    show(
      people.map(({ id }) => id),
      people.length > 0 ? "" : nobodyText,
    );
  }

  return { section, rows: () => [...rows.values()], setQuery, showLoading, applyForwardRemoteResults };
}
