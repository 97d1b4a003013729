/*
 * Makes the small print of a bubble: the time, the edit mark and the delivery mark. The glyph and
 * title of the delivery mark are worked out separately from the same message, because a queued one
 * needs more than its status to be explained. The results are handed to a builder that sees
 * nothing but those values. For files, the caller may supply a status that stands in for the
 * message's own.
 */
import { buildElement, classNames } from "../../core/dom/build-element";
import { buildByCopying, setHidden } from "../../core/dom/reconcile";
import { formatDayAndTime } from "../../core/format/time/day";
import { formatTimeHm } from "../../core/format/time/time-of-day";
import { type ChatMessage, type MessageStatus, serverMessageId } from "../../core/model/message";
import type { AttachmentInfo } from "../media/attachment-info";

const FILE_CLOCK_DELAY_MS = 1000;

/**
 * "queued" is excluded because it has no fixed mark: its glyph depends on the server id, its title
 * on the schedule and the recipient.
 */
const DELIVERY_MARKS: Record<Exclude<MessageStatus, "queued">, { glyph: string; title: string }> = {
  sending: { glyph: "…", title: "Отправляется…" },
  sent: { glyph: "✓", title: "Отправлено" },
  delivered: { glyph: "✓✓", title: "Доставлено" },
  read: { glyph: "✓✓", title: "Прочитано" },
  error: { glyph: "!", title: "Ошибка отправки" },
};

function deliveryStatusGlyph(message: ChatMessage, status: MessageStatus): string {
  if (status !== "queued") return DELIVERY_MARKS[status].glyph;
  // With an id it is the server that holds the message back; without one it has not left this device.
  return DELIVERY_MARKS[serverMessageId(message) === null ? "sending" : "sent"].glyph;
}

export function formatDeliveryStatusTitle(message: ChatMessage): string {
  const { status, scheduleAt = 0, whenOnline } = message;
  if (!status) return "";
  if (status !== "queued") return DELIVERY_MARKS[status].title;
  // The schedule is checked before the reasons for waiting. A missing time counts as 0 and a past
  // one is no longer ahead, so both go on to the check below.
  if (scheduleAt > Date.now()) {
    const date = formatDayAndTime(scheduleAt);
    return date ? `Запланировано на ${date}` : "Запланировано";
  }
  // A message with a server id has already left the device, so a lost connection cannot be what it
  // waits for.
  const waitsForPeer = whenOnline || serverMessageId(message) !== null;
  return waitsForPeer ? "В очереди (адресат оффлайн)" : "В очереди (нет соединения)";
}

function renderEditedMark({ edited_ts }: ChatMessage): HTMLElement {
  // A message can be marked as edited without a time; the labels then leave it out.
  const time = edited_ts === undefined ? "" : formatTimeHm(edited_ts);
  const attributes = {
    class: "msg-meta-item msg-edited",
    "aria-label": time ? `Изменено в ${time}` : "Изменено",
    title: time ? `Изменено: ${time}` : "Изменено",
  };
  return buildElement("span", attributes, ["ред."]);
}

/**
 * Whatever affects the look has to be an argument, because the elements are made by copying. Do
 * not read the message or the clock in here.
 */
const buildDeliveryMark = buildByCopying((status: MessageStatus, glyph: string, title: string) => {
  // As an image, the mark is read out by its title.
  const attributes = {
    class: `msg-meta-item msg-status msg-status-${status}`,
    role: "img",
    title,
    "data-glyph": glyph,
  };
  return buildElement("span", attributes, [glyph]);
});

function renderDeliveryMark(message: ChatMessage): HTMLElement | null {
  const { kind, status, attachment, ts } = message;
  if (kind !== "out" || !status) return null;
  const mark = buildDeliveryMark(status, deliveryStatusGlyph(message, status), formatDeliveryStatusTitle(message));
  // Most files leave at once. Only one that is kept waiting shows its clock, or the time beside it would jump for each.
  if (status === "sending" && attachment && Date.now() < ts * 1000 + FILE_CLOCK_DELAY_MS) {
    // ts is in seconds, hence the factor 1000: with ts 100 the mark starts hidden until the clock
    // reads 101000 ms.
    setHidden(mark, true);
    // The delay runs from the drawing, not from ts, so a mark drawn 900 ms after sending appears
    // at about 1900 ms. If the line is replaced sooner, the timer merely reveals a mark that is no
    // longer on the page.
    setTimeout(setHidden, FILE_CLOCK_DELAY_MS, mark, false);
  }
  return mark;
}

/** The time, the edit mark and the delivery mark. */
export function renderMessageMeta(message: ChatMessage, file?: AttachmentInfo | null): HTMLElement {
  // A waiting mark from the file is put on a copy of the message, so the original keeps its status
  // while glyph and title both follow the transfer.
  return buildElement("div", { class: "msg-meta" }, [
    buildElement("span", { class: "msg-meta-item msg-time" }, [formatTimeHm(message.ts)]),
    message.edited && renderEditedMark(message),
    renderDeliveryMark(file?.waitingMark ? { ...message, status: file.waitingMark } : message),
  ]);
}

/**
 * The caption may be null; the footer then holds the meta alone and gets the class for that case.
 */
export function renderAttachFooter(caption: HTMLElement | null, meta: HTMLElement, isMedia: boolean): HTMLElement {
  const className = classNames(
    "msg-attach-footer",
    caption ? "msg-attach-footer-caption" : "msg-attach-footer-meta-only",
    isMedia && "msg-attach-footer-media",
  );
  return buildElement("div", { class: className }, [caption, meta]);
}
