/*
 * Supplies the header's text side: who sent the file and when, or the file's name and size.
 * `viewerAuthorInfo` gathers the sender's data from the state, and `renderViewerAuthor` turns the
 * result into a button that reports the author's id on a click. `renderViewerTitle` works from the
 * file's data alone.
 */
import { renderAvatar } from "../../../chat/avatar";
import { buildElement, optionalSpan } from "../../../core/dom/build-element";
import { formatFileSize } from "../../../core/format/files/file-size";
import { formatHandle, getSenderLabel } from "../../../core/format/labels";
import { formatDayLabel } from "../../../core/format/time/day";
import { formatTimeHm } from "../../../core/format/time/time-of-day";
import type { AppState } from "../../../core/model/app-state";
import type { FileMeta } from "../../../core/model/files";
import type { ChatMessage } from "../../../core/model/message";
import { findFriend } from "../../../core/model/state/account/contacts";

interface ViewerAuthorInfo {
  authorId: string;
  authorLabel: string;
  /** Empty when the author has none. */
  authorHandle: string;
  /** In seconds. */
  timestamp: number;
}

/**
 * A time of zero or less counts as unknown and gives an empty text, not a date around 1970.
 */
function formatViewerTimestamp(seconds: number): string {
  return seconds > 0 ? `${formatDayLabel(seconds)} ${formatTimeHm(seconds)}` : "";
}

/**
 * The handle is taken from the loaded profile, or else from the friend list; with neither,
 * `formatHandle` gets undefined.
 */
function viewerAuthorLabel(state: AppState, userId: string) {
  const known = state.profiles[userId] ?? findFriend(state, userId);
  return { authorLabel: getSenderLabel(state, userId), authorHandle: formatHandle(known?.handle) };
}

/** Who sent the message and when; null for a line without a sender. */
export function viewerAuthorInfo(state: AppState, message: ChatMessage): ViewerAuthorInfo | null {
  // An outgoing message belongs to the user's own account, whatever `from` says. `from` decides
  // for all other messages, and also for an outgoing one while `selfId` is not set.
  const authorId = (message.kind === "out" && state.selfId) || message.from;
  return authorId ? { authorId, ...viewerAuthorLabel(state, authorId), timestamp: message.ts } : null;
}

export function renderViewerAuthor(author: ViewerAuthorInfo, onOpenUser: (userId: string) => void): HTMLElement {
  const { authorId, authorLabel, authorHandle, timestamp } = author;
  const attributes = { type: "button", "data-action": "user-open", "data-user-id": authorId };
  const button = buildElement("button", { class: "viewer-author", ...attributes, title: `Профиль: ${authorLabel}` }, [
    renderAvatar("dm", authorId, "viewer-author-avatar"),
    buildElement("span", { class: "viewer-author-text" }, [
      optionalSpan("viewer-author-name ellipsis", authorLabel),
      !authorLabel.includes(authorHandle) && optionalSpan("viewer-author-handle ellipsis", authorHandle),
      optionalSpan("viewer-author-date", formatViewerTimestamp(timestamp)),
    ]),
  ]);
  button.addEventListener("click", () => onOpenUser(authorId));
  return button;
}

/**
 * The size line appears only above zero, so a file of size 0 shows its name alone. The full name
 * is repeated as a tooltip, as the visible one may be cut short.
 */
export function renderViewerTitle({ name, size }: FileMeta): HTMLElement {
  return buildElement("div", { class: "viewer-title-wrap" }, [
    buildElement("div", { class: "viewer-title ellipsis", title: name }, [name]),
    size > 0 && buildElement("div", { class: "viewer-sub" }, [formatFileSize(size)]),
  ]);
}
