/*
 * Turns a search state and the local findings into rows of results, and holds what is ticked in
 * them. A draw first drops choices that belong to an earlier search, then settles the selection,
 * and only then builds the sections, because the rows must know which of them are ticked. A click
 * on a row either opens it or, while its own kind is being selected, toggles its tick and asks the
 * host to redraw, which leads back here with the host's current state.
 */
import { buildElement } from "../../core/dom/build-element";
import { setChildren } from "../../core/dom/reconcile";
import { parseDirectorySearchQuery } from "../../core/format/input/directory-query";
import { createChangeDetector } from "../../core/same-inputs";
import type { SearchHit } from "./local/history-hits";
import type { LocalSearchResult } from "./local/local-search";
import { createChatSection } from "./results/chat-section";
import { createHistorySection } from "./results/history-section";
import { buildNothingFound, buildServerHint, buildStartBlock } from "./results/search-hints";
import { createServerClassifier, type ServerResultClass } from "./results/server-results";
import { createServerSection } from "./results/server-section";
import type { SearchScope } from "./search-controls";
import type { SearchPageOptions } from "./search-options";
import type { SearchState } from "./search-state";
import { historyFilterOn, serverResultsOn } from "./search-tabs";
import { createSelection, locateHit, type SelectionKind } from "./selection/selection";
import { historyActions, openHistoryHit, serverActions } from "./selection/selection-actions";
import { createSelectionBar } from "./selection/selection-bar";

/**
 * State is asked for through a function, so a click that comes long after the draw works on the
 * state of that moment, not on the one its row was drawn from.
 */
interface ResultsHost {
  getState: () => SearchState;
  redraw: () => void;
}

/** The lists of results, and the bar that acts on several of them at once. */
export function createSearchResults(options: SearchPageOptions, { getState, redraw }: ResultsHost) {
  const root = buildElement("div", { class: "page-results" });
  const selection = createSelection();
  const bar = createSelectionBar(switchSelection);
  const drawContacts = createChatSection("contacts", options.onSelectTarget);
  const drawGroups = createChatSection("groups", options.onSelectTarget);
  const drawBoards = createChatSection("boards", options.onSelectTarget);
  const history = createHistorySection({ onHitClick, redraw });
  const drawServerHits = createServerSection(options, onServerHitClick);
  const classify = createServerClassifier();
  const isNewSearch = createChangeDetector();
  const isNewList = createChangeDetector();

  function switchSelection(kind: SelectionKind | null): void {
    selection.switchTo(kind);
    redraw();
  }

  function onHitClick(hit: SearchHit): void {
    // Only history mode turns the click into a tick; while server results are being selected, a
    // message still opens as usual.
    if (selection.kind() === "history") {
      selection.toggleHit(hit);
      redraw();
      return;
    }
    // The row may be older than the conversation, so the message is looked up again for its
    // present index. If it is gone, the click does nothing.
    const located = locateHit(getState(), hit);
    if (located) openHistoryHit(options, getState(), located);
  }

  function onServerHitClick(hit: ServerResultClass): void {
    if (selection.kind() !== "server") {
      options.onSelectTarget(hit.target);
      return;
    }
    selection.toggleServerHit(hit);
    redraw();
  }

  /** Draws the bar and answers what is ticked. */
  function drawSelection(state: SearchState, hasHistory: boolean, serverHits: readonly ServerResultClass[]) {
    const offered: SelectionKind[] = hasHistory ? ["history"] : [];
    if (serverHits.length > 0) offered.push("server");
    // This must come before the ticks are read: it can leave selection mode when the current kind
    // is no longer offered, and both lists below are then null, so the bar falls back to its
    // choices.
    selection.keepWithin(offered, serverHits);

    // At most one of the two is non-null, as each answers for its own kind only. An empty list
    // still counts as true here, so the bar stays in selection mode with nothing ticked.
    const hits = selection.selectedHits(state);
    const server = selection.selectedServerHits(serverHits);
    if (hits) bar.drawActions(hits.length, historyActions(options, state, hits));
    else if (server) bar.drawActions(server.length, serverActions(options, state, server));
    else bar.drawChoices(offered);
    return { messages: hits && new Set(hits.map(({ message }) => message)), server };
  }

  function drawSections(state: SearchState, local: LocalSearchResult, { tab, filter: chosen }: SearchScope) {
    const { avatarsRev, searchResults } = state;
    const filter = historyFilterOn(tab, chosen);
    const serverHits = serverResultsOn(tab, searchResults).map((result) => classify(state, result));
    const ticked = drawSelection(state, filter !== null && local.history.length > 0, serverHits);
    const isChats = tab === "chats";
    return [
      isChats && drawContacts(local, avatarsRev),
      isChats && drawGroups(local, avatarsRev),
      tab === "channels" && drawBoards(local, avatarsRev),
      filter && history.draw({ local, filter, collapsible: isChats, selected: ticked.messages, avatarsRev }),
      drawServerHits(serverHits, ticked.server, avatarsRev),
    ];
  }

  function forgetStaleChoices(query: string, { tab, filter, day }: SearchScope): void {
    // A new tab or filter alone keeps the ticks and only restarts the paging; a new query or day
    // resets both.
    if (isNewSearch(query, day)) selection.switchTo(null);
    if (isNewList(query, day, tab, filter)) history.resetPaging();
  }

  function draw(state: SearchState, local: LocalSearchResult, scope: SearchScope): void {
    forgetStaleChoices(state.searchQuery, scope);
    const sections = drawSections(state, local, scope);
    const reachesServer = parseDirectorySearchQuery(state.searchQuery) !== null;
    const listsChats = scope.tab === "chats" || scope.tab === "channels";
    // The hint joins sections that have something to show. When there are none, the nothing-found
    // block is told instead whether the query reaches the server.
    const needsHint = listsChats && !reachesServer && serverResultsOn(scope.tab, state.searchResults).length === 0;
    if (sections.some(Boolean)) setChildren(root, [...sections, needsHint && buildServerHint()]);
    else setChildren(root, [buildNothingFound(reachesServer)]);
  }

  /** For a blank query. */
  function clear(scope: SearchScope): void {
    // Recording the blank query makes the same words count as a new search when they are typed
    // again.
    forgetStaleChoices("", scope);
    bar.drawChoices([]);
    setChildren(root, [buildStartBlock()]);
  }

  return { rows: [bar.root, root], draw, clear, followScroll: history.followScroll };
}
