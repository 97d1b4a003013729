/*
 * Works in two steps: the selected messages are first reduced to a few numbers and booleans, and
 * the bar is then built from those alone. The split lets the caller compare the summary with the
 * last one and skip the rebuild when nothing in it changed. The bar itself keeps no state.
 */
import { buildElement, presentIf } from "../../core/dom/build-element";
import { formatMessageCount, writtenTextOf } from "../../core/format/message-preview";
import {
  type ChatMessage,
  fileOf,
  isChatMessageSelectable,
  messageSelectionKey,
  serverMessageId,
} from "../../core/model/message";
import { isHeldBack } from "../selection/selectable";

/** What can be done with the selected messages. */
export function describeSelection(msgs: readonly ChatMessage[], keys: ReadonlySet<string>, pins: readonly number[]) {
  const selected = msgs.filter((message) => keys.has(messageSelectionKey(message) ?? ""));
  // Messages that fail this test, such as those still waiting to be sent, count as selected but
  // take no part in forwarding, copying, deleting or pinning.
  const stored = selected.filter(isChatMessageSelectable);
  const files = stored.flatMap((message) => fileOf(message) ?? []);
  const ids = stored.map(serverMessageId);
  // Keep the fields plain values: the caller hands them one by one to its change detector. count
  // is the number of keys, so it includes keys whose message is not in msgs. single looks at
  // stored messages only: one stored and two waiting give count 3 and single true.
  return {
    count: keys.size,
    hasStored: stored.length > 0,
    canCopy: stored.some(writtenTextOf) || files.some(({ name }) => name.trim()),
    hasFiles: files.some(({ fileId }) => fileId),
    hasHeldBack: selected.some(isHeldBack),
    single: ids.length === 1,
    pinned: pins.some((id) => ids.includes(id)),
  };
}

/**
 * The name gives both the action and the styling, so "delete" yields chat-selection-delete and the
 * danger class.
 */
function renderAction(name: string, glyph: string, title: string, label: string, { disabled = false } = {}) {
  const attributes = {
    class: `btn btn-icon chat-selection-action${name === "delete" ? " chat-selection-danger" : ""}`,
    type: "button",
    "data-action": `chat-selection-${name}`,
    "aria-label": label,
    title,
    disabled: presentIf(disabled),
  };
  return buildElement("button", attributes, [glyph]);
}

export function renderSelectionBar(selection: ReturnType<typeof describeSelection>): HTMLElement {
  const { count, hasStored, canCopy, hasFiles, hasHeldBack, single, pinned } = selection;
  const pinLabel = pinned ? "Открепить" : "Закрепить";
  const cancel = {
    class: "btn btn-icon chat-selection-cancel",
    type: "button",
    "data-action": "chat-selection-cancel",
    "aria-label": "Отменить выбор",
  };
  // Forward, copy and delete keep their places and are disabled when they cannot apply. Download,
  // send now and pin are left out instead, as false children.
  const actions = buildElement("div", { class: "chat-selection-actions" }, [
    renderAction("forward", "↪", "Переслать", "Переслать выбранные сообщения", { disabled: !hasStored }),
    renderAction("copy", "📋", "Скопировать", "Скопировать выбранные сообщения", { disabled: !canCopy }),
    hasFiles && renderAction("download", "⬇\uFE0F", "Скачать", "Скачать выбранные файлы"),
    hasHeldBack &&
      renderAction("send-now", "⚡", "Отправить сейчас", "Отправить сейчас выбранные сообщения из очереди"),
    renderAction("delete", "🗑\uFE0F", "Удалить", "Удалить выбранные сообщения", { disabled: !hasStored }),
    single && renderAction("pin", pinned ? "📍" : "📌", pinLabel, pinLabel),
  ]);
  return buildElement("div", { class: "chat-selection-inner" }, [
    buildElement("div", { class: "chat-selection-container-left" }, [
      buildElement("button", cancel, ["×"]),
      buildElement("div", { class: "chat-selection-count ellipsis" }, [formatMessageCount(count)]),
    ]),
    buildElement("div", { class: "chat-selection-container-right" }, [actions]),
  ]);
}
