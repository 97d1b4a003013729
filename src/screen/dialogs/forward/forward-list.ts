/*
 * Builds the picker's list of recent chats, people found in the directory and known chats, and
 * keeps it filtered and marked. The rows of known chats are made once, and a query only hides or
 * shows them, so a ticked row stays ticked while it is out of sight. The picker calls
 * `filterForwardRows` when the text changes and `syncSelection` when a tick does, while search
 * events feed the remote section until the signal ends them.
 */
import { buildBlock, buildElement } from "../../../core/dom/build-element";
import { setAttribute, setHidden } from "../../../core/dom/reconcile";
import { parseDirectorySearchQuery } from "../../../core/format/input/directory-query";
import { foldForSearch } from "../../../core/format/search-fold";
import type { AppState } from "../../../core/model/app-state";
import { conversationKey, dmKey } from "../../../core/model/chat-target";
import { onForwardSearch } from "../../../features/member-chips/search-events";
import { buildForwardTargetRow, buildRecentRow, buildSection, type ForwardTargetRow } from "./forward-rows";
import { describeFoundPerson, type ForwardTarget, getForwardTargets, getRecentForwardTargets } from "./forward-targets";
import { createRemoteSection } from "./remote-section";

/**
 * `query` must come already folded, as only the chat's own text is folded here.
 */
function matches({ title, sub, id }: ForwardTarget, query: string): boolean {
  return foldForSearch(`${title} ${sub} ${id}`).includes(query);
}

/** The chats to choose from, as they stand when the picker opens. It follows the directory search until `signal`. */
export function createForwardList(state: AppState, signal: AbortSignal) {
  const chatRows = getForwardTargets(state).map((target) => buildForwardTargetRow(target));
  const rowByKey = new Map(chatRows.map((row) => [conversationKey(row.target), row]));
  // A recent chat without a row among the chats is dropped. The rest are the very objects of
  // `chatRows`, on which the `includes` in the filter relies.
  const recents = getRecentForwardTargets(state).flatMap((target) => rowByKey.get(conversationKey(target)) ?? []);
  const recentRows = recents.map(buildRecentRow);
  const elementsOf = (rows: ForwardTargetRow[]) => rows.map(({ row }) => row);

  const recent = buildSection("Недавние", "forward-section-recent", elementsOf(recentRows)).section;
  const remote = createRemoteSection({
    isListed: (userId) => rowByKey.has(dmKey(userId)),
    describe: (person) => describeFoundPerson(state, person),
  });
  const noChats = chatRows.length === 0 && buildBlock("forward-empty", "Нет чатов");
  const chats = buildSection("Чаты", null, [...elementsOf(chatRows), noChats]).section;
  const nothingFound = buildBlock("forward-empty forward-empty-global", "Ничего не найдено");
  const listbox = { role: "listbox", "aria-label": "Получатели", "aria-multiselectable": true };
  const element = buildElement("div", { class: "forward-list", ...listbox }, [
    recentRows.length > 0 && recent,
    remote.section,
    chats,
    nothingFound,
  ]);

  function filterForwardRows(text: string): void {
    const query = foldForSearch(text.trim());
    const remoteQuery = parseDirectorySearchQuery(text)?.query ?? null;
    // Without a query, a recent chat is listed under «Недавние» alone.
    const isShown = (chat: ForwardTargetRow) => (query ? matches(chat.target, query) : !recents.includes(chat));
    // With no chats at all the section stays for its «Нет чатов» line. If every chat is a recent
    // one, an empty query leaves nothing to show here and the section is hidden.
    const hasChats = chatRows.some(isShown) || (chatRows.length === 0 && !query);
    for (const chat of chatRows) setHidden(chat.row, !isShown(chat));
    remote.setQuery(remoteQuery);
    setHidden(recent, query !== "");
    setHidden(chats, !hasChats);
    // While a directory query is running, the remote section reports its own result, so this line
    // keeps out of the way.
    setHidden(nothingFound, hasChats || !query || remoteQuery !== null);
  }

  /** Marks the chosen rows and answers them, in the order of the list. */
  function syncSelection(): ForwardTargetRow[] {
    // Recent rows are marked below but left out of the answer, or a chat that has two rows would
    // be sent to twice.
    const targetRows = [...remote.rows(), ...chatRows];
    for (const { row, input } of [...recentRows, ...targetRows]) {
      row.classList.toggle("is-selected", input.checked);
      setAttribute(row, "aria-selected", String(input.checked));
    }
    return targetRows.filter(({ input }) => input.checked);
  }

  onForwardSearch("tolvira:forward-search-loading", ({ query }) => remote.showLoading(query), signal);
  onForwardSearch("tolvira:forward-search-result", remote.applyForwardRemoteResults, signal);
  onForwardSearch("tolvira:forward-search-clear", () => remote.setQuery(null), signal);

  return { element, filterForwardRows, syncSelection };
}
