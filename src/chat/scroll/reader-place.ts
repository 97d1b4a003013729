// Where the reader is, read before a redraw and put back after it. The drawn window is chosen around that place.

import { type ChatMessage, findSameMessage } from "../../core/model/message";
import { centredScrollTop, contentTopOf, findMessageLine, indexOnSpacer, locateLines } from "./drawn-lines";
import { captureScrollAnchor, captureShiftAnchor, relocateAnchor, restoreAnchoredLine } from "./scroll-anchor";
import { isChatAtEnd, isRewrapped, setStickyBottom, stickToBottom } from "./sticky-bottom";
import { type AnchoredLine, getChatHistoryViewportRuntime, type ScrollAnchor } from "./viewport-runtime";

export type ReaderPlace =
  | { kind: "end" }
  /** On a line, which has moved by `shift` places in the conversation since the last redraw. */
  | ({ kind: "line"; shift: number } & AnchoredLine)
  /** At a message that is not drawn yet: dragged to through a spacer, or jumped to. */
  | { kind: "spacer" | "jump"; index: number };

const AT_END: ReaderPlace = { kind: "end" };

export function placeOfAnchor(anchor: ScrollAnchor | null, msgs: readonly ChatMessage[]): ReaderPlace {
  const found = anchor && relocateAnchor(anchor, msgs);
  if (found) return { kind: "line", shift: found.shift, ...found.line };
  // Everything in view is gone: whatever has moved up into its place is the next best thing.
  const [lost] = anchor?.lines ?? [];
  const index = lost ? msgs.findIndex(({ ts }) => ts >= lost.message.ts) : -1;
  return index < 0 ? AT_END : { kind: "spacer", index };
}

/** For the chat that the host shows, whose messages are about to become `msgs`. */
export function readReaderPlace(host: HTMLElement, key: string, msgs: readonly ChatMessage[]): ReaderPlace {
  if (isChatAtEnd(host, key)) return AT_END;
  if (isRewrapped(host)) return placeOfAnchor(getChatHistoryViewportRuntime(host).shiftAnchor, msgs);
  const index = indexOnSpacer(host);
  if (index === null || locateLines(host).visible.length > 0) return placeOfAnchor(captureScrollAnchor(host), msgs);
  const message = getChatHistoryViewportRuntime(host).drawn?.msgs[index];
  const today = message ? findSameMessage(msgs, message) : index;
  return { kind: "spacer", index: today < 0 ? Math.min(index, msgs.length - 1) : today };
}

function scrollToLine(host: HTMLElement, { kind, index }: Extract<ReaderPlace, { kind: "spacer" | "jump" }>): void {
  const line = findMessageLine(host, index);
  if (!line) return;
  if (kind === "jump") host.scrollTop = centredScrollTop(host, line);
  else host.scrollTop = index === 0 ? 0 : contentTopOf(host, line);
}

export function restoreReaderPlace(host: HTMLElement, key: string, place: ReaderPlace): void {
  if (place.kind === "end") {
    stickToBottom(host, key);
    return;
  }
  if (place.kind === "line") restoreAnchoredLine(host, place);
  else scrollToLine(host, place);
  setStickyBottom(host, key, false);
  captureShiftAnchor(host);
}
