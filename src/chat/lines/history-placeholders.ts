// What the chat shows where it has no messages to show: while history loads, when it failed, when there is none.

import { buildElement } from "../../core/dom/build-element";

/** The widths of a skeleton's three bars, in percent. */
const SKELETON_PRESETS = [
  [76, 42, 22],
  [64, 30, 18],
  [82, 54, 26],
  [58, 36, 20],
  [70, 46, 24],
];
/**
 * Matched by position with the three widths of a preset; the third bar gets a class of its own.
 */
const SKELETON_BAR_CLASSES = ["skel-line", "skel-line", "skel-line skel-meta"];

function renderSkeletonLine(widthPercent: number, className: string | undefined): HTMLElement {
  const bar = buildElement("div", { class: className });
  bar.style.width = `${widthPercent}%`;
  return bar;
}

export function renderSkeletonAvatar(): HTMLElement {
  return buildElement("div", { class: "msg-avatar" }, [
    buildElement("span", { class: "avatar avatar-skel", "aria-hidden": true }),
  ]);
}

/** Skeletons take turns on the two sides of the chat. */
export function renderSkeletonBubble(index: number): HTMLElement {
  // Presets repeat after five: index 6 takes 6 % 5 = 1, so its bars are 64, 30 and 18 percent
  // wide, and being even it stands on the incoming side.
  const widths = SKELETON_PRESETS[index % SKELETON_PRESETS.length] ?? [];
  const bars = widths.map((width, bar) => renderSkeletonLine(width, SKELETON_BAR_CLASSES[bar]));
  return buildElement("div", { class: `msg ${index % 2 === 0 ? "msg-in" : "msg-out"} msg-skel`, "aria-hidden": true }, [
    renderSkeletonAvatar(),
    buildElement("div", { class: "msg-body" }, bars),
  ]);
}

/**
 * A skeleton bubble that holds the place of an older message on its way. The added class and index
 * attribute tell it from the skeletons of a first load.
 */
export function renderHistorySlot(index: number): HTMLElement {
  const slot = renderSkeletonBubble(index);
  slot.classList.add("chat-history-slot");
  slot.setAttribute("data-history-slot", String(index));
  return slot;
}

/**
 * Announced politely as a status, while the skeletons drawn beneath it are hidden from assistive
 * technology.
 */
export function renderHistoryLoader(): HTMLElement {
  return buildElement("div", { class: "chat-history-more-wrap" }, [
    buildElement("div", { class: "chat-history-loader", role: "status", "aria-live": "polite" }, ["Загрузка…"]),
  ]);
}

/**
 * Builds a new button per call, since the retry row and the unloaded notice each need their own.
 * It attaches no listener; `data-action` is what identifies the click.
 */
function renderRetryButton(): HTMLElement {
  const attributes = {
    class: "btn chat-history-more",
    type: "button",
    "data-action": "chat-history-retry",
    "aria-label": "Повторить загрузку истории",
  };
  return buildElement("button", attributes, ["Повторить загрузку"]);
}

export function renderRetryRow(): HTMLElement {
  return buildElement("div", { class: "chat-history-more-wrap" }, [renderRetryButton()]);
}

/**
 * Drawn only once history has loaded and there is no line at all to show.
 */
export function renderEmptyChat(): HTMLElement {
  return buildElement("div", { class: "chat-empty icon" }, [
    buildElement("div", { class: "chat-empty-title" }, ["Пока нет сообщений"]),
  ]);
}

/**
 * Drawn when history is neither loaded nor loading and no message is known. With messages present,
 * the retry row is used instead.
 */
export function renderUnloadedChat(): HTMLElement {
  return buildElement("div", { class: "chat-empty chat-empty-retry icon" }, [
    buildElement("div", { class: "chat-empty-title" }, ["История не загружена"]),
    buildElement("div", { class: "chat-empty-sub" }, ["Проверьте соединение и попробуйте снова"]),
    renderRetryButton(),
  ]);
}

/** Stands for the messages above or below the drawn window. */
export function renderSpacer(side: "top" | "bottom"): HTMLElement {
  // Has no height of its own: `describeSpacer` writes it after the build and again whenever it
  // changes.
  return buildElement("div", { class: "chat-virtual-spacer", "data-virtual-spacer": side, "aria-hidden": true });
}
