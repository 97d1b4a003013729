/*
 * Builds the end of a row as two nested groups, the time above and the badges below. Each badge is
 * a span with the role of an image, so its spoken label can say more than the short sign it shows.
 */
import { buildElement } from "../../../core/dom/build-element";
import type { RowBadges } from "./row-view";

const MAX_SHOWN_COUNT = 99;

function badge(className: string, text: string, label: string): HTMLElement {
  return buildElement("span", { class: className, role: "img", "aria-label": label }, [text]);
}

function unreadBadge(count: number): HTMLElement {
  // 99 is shown as "99" and 100 as "99+", while the label keeps the exact count.
  const text = count > MAX_SHOWN_COUNT ? `${MAX_SHOWN_COUNT}+` : String(count);
  return badge("row-unread badge", text, `Непрочитано: ${count}`);
}

function wrap(className: string, parts: readonly (HTMLElement | false | null)[]): HTMLElement | null {
  // An empty group becomes null, which the outer call again takes for an absent part, so a row
  // with neither time nor badges gets no empty spans.
  return parts.some(Boolean) ? buildElement("span", { class: className }, parts) : null;
}

/** The time and the badges at the row's end; null when there are none. */
export function buildRowTail({ time, reactionEmoji, mention, unread, pinned, hasDraft, muted }: RowBadges) {
  return wrap("row-tail", [
    wrap("row-tail-top", [time !== null && badge("row-time", time, `Время: ${time}`)]),
    wrap("row-tail-bottom", [
      reactionEmoji !== null && badge("row-reaction", reactionEmoji, `Реакция: ${reactionEmoji}`),
      mention && badge("row-mention badge", "@", "Упоминание"),
      unread > 0 && unreadBadge(unread),
      pinned && badge("row-pin icon-only", "📌", "Закреплено"),
      hasDraft && badge("row-draft icon-only", "черновик", "Есть черновик"),
      muted && badge("row-muted icon-only", "M", "Звук отключён"),
    ]),
  ]);
}
