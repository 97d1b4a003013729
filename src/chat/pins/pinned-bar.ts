/*
 * Draws the bar that shows one pinned message of a chat with buttons to step, list and unpin. The
 * elements are made once, and the returned function fills them on each call: it settles which pin
 * is active, looks its message up among the loaded ones, sums it up as text or file, and writes
 * the result into the same nodes. No click is handled here; the buttons carry a data-action name
 * for whoever listens further up.
 */
import { cutText } from "../../core/bounded-text";
import { buildElement } from "../../core/dom/build-element";
import { setAttribute, setChildren, setText } from "../../core/dom/reconcile";
import { joinDetails } from "../../core/format/details";
import { type FileBadgeKind, fileBadgeKind } from "../../core/format/files/file-badge";
import { formatTimeHm } from "../../core/format/time/time-of-day";
import { UNNAMED_FILE } from "../../core/model/files";
import { type ChatMessage, fileOf } from "../../core/model/message";
import { KIB } from "../../core/units";
import type { PinnedBarRequest } from "../bars/aux-mounts";

const PREVIEW_LENGTH = 140;
const ELLIPSIS = "...";

/**
 * A button is offered from `minPins` pins on, in this order: with two pins the bar has prev, next
 * and hide, and the list joins them at three.
 */
const ACTIONS = [
  { minPins: 2, classes: "chat-pinned-nav chat-pinned-prev", action: "prev", label: "Предыдущее закреплённое" },
  { minPins: 2, classes: "chat-pinned-nav chat-pinned-next", action: "next", label: "Следующее закреплённое" },
  { minPins: 3, classes: "chat-pinned-nav chat-pinned-list", action: "list", label: "Все закрепы" },
  { minPins: 1, classes: "chat-pinned-close", action: "hide", label: "Открепить активное закреплённое сообщение" },
];

interface PinnedSummary {
  label: string;
  preview: string;
  meta: string;
  /**
   * Ends up in the bar's class name, so a new badge kind also means a new class there.
   */
  kind: FileBadgeKind | "text";
}

/** A pin can be older than anything loaded; then its id is all there is to show. */
function summarizePinnedMessage(message: ChatMessage | undefined, id: number): PinnedSummary {
  // A message that is not loaded, or has a zero time, gets no time at all.
  const time = message?.ts ? formatTimeHm(message.ts) : "";
  const file = fileOf(message);
  if (!file) {
    // A loaded message whose text is blank after trimming is shown by its number too, just like
    // one that is not loaded.
    const preview = message?.text.trim() || `Сообщение #${id}`;
    return { label: "Закреплено", preview, meta: joinDetails(`#${id}`, time), kind: "text" };
  }
  const { name, mime, size } = file;
  const kind = fileBadgeKind(name, mime);
  const [label, noun] = kind === "pdf" ? ["PDF закреплён", "PDF"] : ["Файл закреплён", "Файл"];
  // An unknown or zero size yields false instead of a text, so that no "0 KB" is made up for it.
  const meta = joinDetails(noun, size > 0 && `${Math.round(size / KIB)} KB`, time);
  return { label, preview: name || UNNAMED_FILE, meta, kind };
}

function cutPreview(text: string): string {
  // The dots count towards the limit: a text of 141 characters is cut at 137 and gets three dots,
  // while one of 140 stays whole.
  return text.length > PREVIEW_LENGTH ? cutText(text, PREVIEW_LENGTH - ELLIPSIS.length) + ELLIPSIS : text;
}

function buildAction({ minPins, classes, action, label }: (typeof ACTIONS)[number]) {
  const button = buildElement("button", {
    class: `btn btn-icon ${classes}`,
    type: "button",
    "data-action": `chat-pinned-${action}`,
    "aria-label": label,
  });
  return { minPins, button };
}

/** The bar is built once and rewritten in place, so its buttons keep the focus while stepping through the pins. */
export function createPinnedBar() {
  const label = buildElement("span", { class: "chat-pinned-label" });
  const count = buildElement("span", { class: "chat-pinned-count" });
  const kicker = buildElement("div", { class: "chat-pinned-kicker" });
  const preview = buildElement("span", { class: "chat-pinned-preview ellipsis" });
  const meta = buildElement("span", { class: "chat-pinned-meta ellipsis" });
  const body = buildElement(
    "button",
    {
      class: "chat-pinned-body",
      type: "button",
      "data-action": "chat-pinned-jump",
      "aria-label": "Показать закреплённое сообщение",
    },
    [
      buildElement("div", { class: "chat-pinned-main" }, [kicker, preview, meta]),
      buildElement("span", { class: "chat-pinned-chevron icon", "aria-hidden": "true" }),
    ],
  );
  const buttons = ACTIONS.map(buildAction);
  const actions = buildElement("div", { class: "chat-pinned-actions" });
  const marker = buildElement("span", { class: "chat-pinned-marker icon", "aria-hidden": "true" });
  const bar = buildElement("div", { role: "note" }, [marker, body, actions]);

  return function renderPinnedSurface({ mount, msgs, pinnedIds, activeRaw }: PinnedBarRequest): void {
    // Without a stored active pin, or with one that is no longer in the list (indexOf gives -1),
    // the first pin is shown. The pinned actions fall back the same way, so the buttons act on the
    // pin that is seen here.
    const position = activeRaw === null ? 0 : Math.max(0, pinnedIds.indexOf(activeRaw));
    const activeId = pinnedIds[position];
    // Reached with an empty list: the mount is left as it is, so removing an old bar is up to the
    // caller.
    if (activeId === undefined) return;
    const total = pinnedIds.length;
    const message = msgs.find(({ id }) => id === activeId);
    const summary = summarizePinnedMessage(message, activeId);

    setText(label, summary.label);
    setText(count, `${position + 1}/${total}`);
    setAttribute(count, "aria-label", `Закреп ${position + 1} из ${total}`);
    setChildren(kicker, [label, total > 1 && count]);
    setText(preview, cutPreview(summary.preview));
    setText(meta, summary.meta);
    // Each entry is the button or false, and the buttons are the same elements on every call, so
    // one that stays on offer is not replaced.
    const offered = buttons.map(({ minPins, button }) => total >= minPins && button);
    setChildren(actions, offered);
    // The whole class is written anew, which also drops the kind of the pin shown before.
    setAttribute(bar, "class", `chat-pinned chat-pinned-${summary.kind}`);
    setAttribute(bar, "data-pinned-count", String(total));
    setChildren(mount, [bar]);
  };
}
