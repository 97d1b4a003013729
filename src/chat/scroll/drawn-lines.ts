// Finding lines by their place on the screen or in the conversation. Only the host is searched: the rows
// of the search results carry message indexes too.

import { clamp } from "../../core/numbers";
import { getChatHistoryViewportRuntime } from "./viewport-runtime";

/** By hand, since a query would visit every element inside every line, however it is written. */
function linesMatching(host: Element, selector: string): HTMLElement[] {
  const lines: HTMLElement[] = [];
  for (let line = host.querySelector(".chat-lines")?.firstElementChild; line; line = line.nextElementSibling) {
    if (line.matches(selector) && line instanceof HTMLElement) lines.push(line);
  }
  return lines;
}

function messageLines(host: Element): HTMLElement[] {
  return linesMatching(host, "[data-msg-idx]");
}

export function spacerLines(host: Element): HTMLElement[] {
  return linesMatching(host, "[data-virtual-spacer]");
}

/** Finds pictures, players and the like without a look into the lines that are only text. */
export function queryAttachments(host: Element, selector: string): HTMLElement[] {
  return linesMatching(host, ".msg-attach").flatMap((line) => [...line.querySelectorAll<HTMLElement>(selector)]);
}

/** An album's line stands for a range of messages; `data-msg-idx` is the last of them. */
export function firstIndexOfLine({ dataset }: HTMLElement): number {
  return Number(dataset.msgGroupStart ?? dataset.msgIdx);
}

export function lastIndexOfLine({ dataset }: HTMLElement): number {
  return Number(dataset.msgIdx);
}

/** By halving, since an open search draws thousands of lines. The count of lines when none passes. */
function firstPassing(lines: readonly HTMLElement[], passes: (line: HTMLElement) => boolean): number {
  let [low, high] = [0, lines.length];
  while (low < high) {
    const middle = Math.floor((low + high) / 2);
    const line = lines[middle];
    if (line && passes(line)) high = middle;
    else low = middle + 1;
  }
  return low;
}

export function findMessageLine(host: Element, index: number): HTMLElement | null {
  const lines = messageLines(host);
  const line = lines[firstPassing(lines, (each) => lastIndexOfLine(each) >= index)];
  return line && firstIndexOfLine(line) <= index ? line : null;
}

/** The message lines that reach into the host's box, shrunk by `insetPx` at both ends, and the one nearest to it. */
export function locateLines(host: Element, insetPx = 0) {
  const { top, bottom } = host.getBoundingClientRect();
  const lines = messageLines(host);
  const from = firstPassing(lines, (line) => line.getBoundingClientRect().bottom > top + insetPx);
  const to = firstPassing(lines, (line) => line.getBoundingClientRect().top >= bottom - insetPx);
  return { visible: lines.slice(from, to), nearest: lines[Math.min(from, lines.length - 1)] };
}

/** The message that a spacer stands for at the top of the view; null when the view does not begin on a spacer. */
export function indexOnSpacer(host: Element): number | null {
  const { drawn } = getChatHistoryViewportRuntime(host);
  if (!drawn) return null;
  const viewTop = host.getBoundingClientRect().top;
  for (const spacer of spacerLines(host)) {
    const { top, bottom, height } = spacer.getBoundingClientRect();
    const above = spacer.dataset.virtualSpacer === "top";
    if (above ? viewTop >= bottom : viewTop < top) continue;
    const [from, to] = above ? [0, drawn.start] : [drawn.end, drawn.msgs.length];
    return clamp(Math.floor(from + ((viewTop - top) / height) * (to - from)), from, to - 1);
  }
  return null;
}

/** The message at the top of the view, drawn or not. */
export function getReaderIndex(host: Element): number {
  const { nearest } = locateLines(host);
  return indexOnSpacer(host) ?? (nearest ? firstIndexOfLine(nearest) : 0);
}

/** The top of an element in the host's content, which is the scroll position that puts it at the top of the view. */
export function contentTopOf(host: Element, element: Element): number {
  return element.getBoundingClientRect().top - host.getBoundingClientRect().top + host.scrollTop;
}

export function centredScrollTop(host: Element, line: Element): number {
  return contentTopOf(host, line) + (line.getBoundingClientRect().height - host.clientHeight) / 2;
}
