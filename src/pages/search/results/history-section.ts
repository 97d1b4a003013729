/*
 * Draws the found messages as a card whose list starts short, unfolds, and then grows page by page
 * through a button or by scrolling. The state kept between draws is whether the list is unfolded
 * and how many rows it may reach; both change first and `redraw` follows, which has to lead back
 * to `draw`. The rows pass through a history window, which may draw just a part of them, and come
 * from a cache. The owner reports scrolling through `followScroll` and calls `resetPaging` when
 * the list should start over.
 */
import { oncePerFrame } from "../../../core/async/next-frame";
import { buildElement } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { createElementCache } from "../../../core/dom/reconcile";
import { conversationKey } from "../../../core/model/chat-target";
import type { ChatSearchFilter } from "../../../core/model/chat-view";
import { type ChatMessage, messageSelectionKey } from "../../../core/model/message";
import type { SearchHit } from "../local/history-hits";
import type { LocalSearchResult } from "../local/local-search";
import { createHistoryWindow } from "./history-window";
import {
  buildChatSummary,
  buildNote,
  buildResultRow,
  createSection,
  markSelected,
  type ResultRow,
} from "./result-parts";

const SEARCH_PAGE_SIZE = 30;
const SEARCH_COLLAPSED_ROWS = 6;
const SEARCH_AUTOLOAD_MARGIN_PX = 240;

interface HistorySectionOptions {
  onHitClick: (hit: SearchHit) => void;
  redraw: () => void;
}

interface HistoryView {
  local: LocalSearchResult;
  filter: ChatSearchFilter;
  /** Other sections follow, so the list starts with a few rows only. */
  collapsible: boolean;
  /** Null unless messages are being selected. */
  selected: ReadonlySet<ChatMessage> | null;
  avatarsRev: number;
}

/**
 * Built from the conversation and the message, not from a position, so older history loading in
 * front leaves a row its key. A message without a selection key falls back on its timestamp.
 */
function historyHitKey({ target, message }: SearchHit): string {
  return `${conversationKey(target)}:${messageSelectionKey(message) ?? message.ts}`;
}

function buildMoreLine(text: string, onClick: () => void): HTMLElement {
  return buildElement("div", { class: "result-meta" }, [buildButton("btn search-group__show-more", text, onClick)]);
}

/** The found messages, in pages that grow as the user nears the bottom. */
export function createHistorySection({ onHitClick, redraw }: HistorySectionOptions) {
  const drawSection = createSection("search-group-messages search-group-recent");
  const historyWindow = createHistoryWindow(redraw);
  const rows = createElementCache<ResultRow>();
  let expanded = false;
  let pageCount = SEARCH_PAGE_SIZE;

  // Does not redraw; the new limits show at the next `draw`.
  function resetPaging(): void {
    expanded = false;
    pageCount = SEARCH_PAGE_SIZE;
  }

  const showAllLine = buildMoreLine("Показать все", () => {
    expanded = true;
    redraw();
  });

  function showNextPage(): void {
    // May run past the end: with 75 hits the limit goes 30, 60, 90, and the slice simply stops at
    // 75.
    pageCount += SEARCH_PAGE_SIZE;
    redraw();
  }

  const nextPageLine = buildMoreLine("Показать еще", showNextPage);

  const autoloadNextPage = oncePerFrame(() => {
    // The line is on the page exactly while more rows remain.
    const scroller = nextPageLine.closest(".chat-host");
    if (!scroller) return;
    // With a scroll height of 2000, scrolled to 1200 in a viewport of 600, 200 px are left. That
    // is within 240, so the next page is added.
    if (scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight <= SEARCH_AUTOLOAD_MARGIN_PX) showNextPage();
  });

  function drawRow(hit: SearchHit, { selected, avatarsRev }: HistoryView): HTMLElement {
    const { target, message, title, sub } = hit;
    // A reused row keeps the click handler it was built with, so `onHitClick` may get the hit
    // object of an earlier draw.
    const { item, row } = rows.get(historyHitKey(hit), [message, target.kind, title, sub, avatarsRev], () =>
      buildResultRow("row row-history", buildChatSummary(hit), () => onHitClick(hit)),
    );
    // Selection is no cache input; it is set on each draw, and selecting a row does not rebuild
    // it.
    markSelected(row, selected?.has(message) ?? null);
    return item;
  }

  function drawList(hits: readonly SearchHit[], view: HistoryView): (Node | false)[] {
    const collapsed = view.collapsible && !expanded;
    const shown = hits.slice(0, collapsed ? SEARCH_COLLAPSED_ROWS : pageCount);
    const list = historyWindow.draw(shown, (hit) => drawRow(hit, view));
    // Has to follow the window's draw, which is what asks the cache for the rows in use.
    rows.sweep();

    const hasMore = shown.length < hits.length;
    // Asked for after a draw as well as on scroll: a page that leaves the bottom in view may never
    // cause a scroll event. The check waits for a frame, by which time the line can be in the
    // document.
    if (hasMore && !collapsed) autoloadNextPage.schedule();
    return [list, hasMore && (collapsed ? showAllLine : nextPageLine)];
  }

  function draw(view: HistoryView): HTMLElement | null {
    const { local, filter } = view;
    if (local.history.length === 0) return null;
    // A filter that no hit passes still leaves the card, with a note in place of the list. Just an
    // empty history gives null.
    const hits = local.history.filter(({ flags }) => filter === "all" || flags.includes(filter));
    return drawSection(`История чатов (${local.totals.history})`, [
      ...(hits.length > 0 ? drawList(hits, view) : [buildNote("По выбранному фильтру совпадений нет")]),
      local.historyCounts[filter] > hits.length && buildNote(`Показаны первые ${hits.length} совпадений`),
      buildNote("Поиск по загруженной истории сообщений"),
    ]);
  }

  function followScroll(): void {
    autoloadNextPage.schedule();
    historyWindow.followScroll();
  }

  return { draw, resetPaging, followScroll };
}
