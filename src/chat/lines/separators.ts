/*
 * Builds the date and unread dividers from one shared frame: a pill with text between two rules.
 * The date divider is hidden from assistive technology, while the unread one is exposed as a
 * labelled separator.
 */
import { type Attributes, buildElement } from "../../core/dom/build-element";
import { formatDayLabel } from "../../core/format/time/day";

const UNREAD = "Непрочитанные";

function renderSeparatorPill(text: string, count: number): HTMLElement {
  return buildElement("span", { class: "msg-sep-pill" }, [
    buildElement("span", { class: "msg-sep-text" }, [text]),
    count > 0 && buildElement("span", { class: "msg-sep-count", "aria-hidden": true }, [String(count)]),
  ]);
}

function renderSeparator(kind: "date" | "unread", attributes: Attributes, pill: HTMLElement): HTMLElement {
  // A function, because one element cannot stand on both sides of the pill.
  const rule = () => buildElement("span", { class: "msg-sep-line", "aria-hidden": true });
  const own = { class: `msg-sep msg-${kind}`, "data-sep-kind": kind };
  return buildElement("div", { ...own, ...attributes }, [rule(), pill, rule()]);
}

export function renderDateSeparator(ts: number): HTMLElement {
  return renderSeparator("date", { "aria-hidden": true }, renderSeparatorPill(formatDayLabel(ts), 0));
}

export function renderUnreadSeparator(count: number): HTMLElement {
  // A count of 4 gives «Непрочитанные (4)»; the label carries the number because the visible one
  // is hidden from assistive technology.
  const label = count > 0 ? `${UNREAD} (${count})` : UNREAD;
  return renderSeparator("unread", { role: "separator", "aria-label": label }, renderSeparatorPill(UNREAD, count));
}
