/*
 * Turns the state of one chat into a flat list of keyed line models and shows them inside one
 * lasting `div`. `describeChat` picks between messages with their history head and spacers, an
 * empty or unloaded notice, and first-load skeletons. The line keeper then answers each model with
 * an element, reusing the old one where key and inputs are unchanged, and `setChildren` puts the
 * result on the page. What is not an input, such as spacer height or transfer progress, is written
 * onto the elements that stay.
 */
import { buildElement } from "../../core/dom/build-element";
import { setChildren } from "../../core/dom/reconcile";
import { dayKey, formatDayLabel } from "../../core/format/time/day";
import { patchTransferProgress } from "../media/transfer-progress";
import {
  renderEmptyChat,
  renderHistoryLoader,
  renderHistorySlot,
  renderRetryRow,
  renderSkeletonBubble,
  renderSpacer,
  renderUnloadedChat,
} from "./history-placeholders";
import { buildChatLineItems, type ChatLineItem } from "./line-items";
import { createLineKeeper, type LineModel } from "./line-keeper";
import { describeAlbumLine, describeMessageLine, type MessageLineOptions } from "./message-lines";
import { renderDateSeparator, renderUnreadSeparator } from "./separators";

const FIRST_LOAD_SKELETONS = 7;

export interface ChatLinesOptions extends MessageLineOptions {
  chatKey: string;
  history: { loaded: boolean; loading: boolean; loadingSlots: number; hasMore: boolean; previewOnly: boolean };
  topSpacerPx: number;
  bottomSpacerPx: number;
}

/**
 * A line without inputs has nothing that could differ, so its element is kept for as long as its
 * key stays in the list.
 */
function line(key: string, build: () => HTMLElement, ...inputs: unknown[]): LineModel {
  return { key, inputs, build };
}

/**
 * With key `slot` and a count of 2 the keys are `slot:0` and `slot:1`; a larger count later leaves
 * these two as they are and only adds lines.
 */
function repeatedLines(key: string, count: number, build: (index: number) => HTMLElement): LineModel[] {
  return Array.from({ length: count }, (_, index) => line(`${key}:${index}`, () => build(index)));
}

function describeItem(item: ChatLineItem, options: ChatLinesOptions): LineModel {
  switch (item.kind) {
    case "date":
      // The label is an input beside the day in the key, so a label that comes to read differently
      // for the same day redraws the line.
      return line(`date:${dayKey(item.ts)}`, () => renderDateSeparator(item.ts), formatDayLabel(item.ts));
    case "unread":
      return line("unread", () => renderUnreadSeparator(item.unreadCount), item.unreadCount);
    case "album":
      return describeAlbumLine(item, options);
    case "message":
      return describeMessageLine(item, options);
  }
}

/** What stands above the messages while older ones load, or when the first page never came. */
function describeHistoryHead({ history }: ChatLinesOptions): LineModel[] {
  // Reached with messages on screen although the first page never came: the retry row stands above
  // them, and gives way to nothing while a new attempt runs.
  if (!history.loaded) return history.loading ? [] : [line("retry", renderRetryRow)];
  if (!history.loading || !history.hasMore) return [];
  return [line("loader", renderHistoryLoader), ...repeatedLines("slot", history.loadingSlots, renderHistorySlot)];
}

function describeSpacer(side: "top" | "bottom", heightPx: number): LineModel[] {
  if (heightPx <= 0) return [];
  const apply = (spacer: HTMLElement) => {
    spacer.style.height = `${heightPx}px`;
  };
  // The height is a mark and not an input, so a moved window resizes the same spacer element
  // instead of building another.
  return [{ ...line(`spacer:${side}`, () => renderSpacer(side)), marks: { inputs: [heightPx], apply } }];
}

function describeChat(options: ChatLinesOptions): { models: LineModel[]; isEmptyState: boolean } {
  const { loaded, loading } = options.history;
  const content = buildChatLineItems(options).map((item) => describeItem(item, options));
  // Without messages and without a loaded page the list stays empty on purpose, which leads to the
  // notices and skeletons below. A loaded chat without messages can still get a loader here, and
  // then does not count as empty.
  const lines = content.length > 0 || loaded ? [...describeHistoryHead(options), ...content] : [];
  if (lines.length > 0) {
    const top = describeSpacer("top", options.topSpacerPx);
    const bottom = describeSpacer("bottom", options.bottomSpacerPx);
    return { models: [...top, ...lines, ...bottom], isEmptyState: false };
  }
  if (loaded) return { models: [line("empty", renderEmptyChat)], isEmptyState: true };
  if (!loading) return { models: [line("unloaded", renderUnloadedChat)], isEmptyState: true };
  return { models: repeatedLines("skeleton", FIRST_LOAD_SKELETONS, renderSkeletonBubble), isEmptyState: false };
}

/** The lines of one chat host. `element` stays the same for good, and so does every line that has not changed. */
export function createChatLines() {
  const element = buildElement("div", { class: "chat-lines" });
  const { drawLines, findLatest } = createLineKeeper();

  function renderChatLines(options: ChatLinesOptions): void {
    const { models, isEmptyState } = describeChat(options);
    // Drawing may move a playing video into a new line, so the new lines must reach the page in
    // this same run, before the browser pauses it.
    setChildren(element, drawLines(options.chatKey, models));
    element.classList.toggle("chat-lines-empty", isEmptyState);
    element.classList.toggle("chat-lines-windowed", options.topSpacerPx + options.bottomSpacerPx > 0);
    element.classList.toggle("chat-lines-selecting", options.selectedKeys.size > 0);
    // Comes after the lines are in place, because progress is no input: a line that was kept would
    // otherwise go on showing its former progress.
    patchTransferProgress(element, options.state.fileTransfers);
  }

  return { element, renderChatLines, findLatest };
}
