/*
 * Builds the menu of a single message from the app state and a subject, which is the message with
 * its chat and any selected text. Small helpers each make one item or group, and `messageMenu`
 * puts them in order. An item that makes no sense for the message is left out as `false`, while
 * one that is only unavailable for now is mostly shown disabled. Without a subject a placeholder
 * is used, so the menu can still be built.
 */
import { DEFAULT_REACTION_ORDER } from "../../../chat/bubble/reactions-bar";
import { isHeldBack, isWorthSelecting } from "../../../chat/selection/selectable";
import { ellipsize } from "../../../core/format/ellipsize";
import { fileBadge } from "../../../core/format/files/file-badge";
import { captionOf } from "../../../core/format/message-preview";
import type { AppState } from "../../../core/model/app-state";
import type { ContextMenuItem, MenuMessage } from "../../../core/model/dialogs/context-menu";
import { UNNAMED_FILE } from "../../../core/model/files";
import {
  type ChatMessage,
  type FileAttachment,
  fileOf,
  isFileUnsent,
  messageSelectionKey,
  serverMessageId,
} from "../../../core/model/message";
import { canAskServer } from "../../../core/model/state/account/online";
import { KIB } from "../../../core/units";
import { findTransfer } from "../../../files/transfers/known-file";
import { isMessagePinned } from "../../../persistence/stores/pinned-messages";
import { findRepliesToMessage } from "../message-replies";
import { type ItemGroup, item, type MenuModel, needsServer } from "./menu-model";

const MAX_TITLE_LENGTH = 64;

/** Stands in for a line that is gone: it has nothing that an item could act on. */
const MISSING: MenuMessage = { chatKey: "", message: { kind: "sys", ts: 0, from: "", text: "" }, selectedText: "" };

function messageTitle(message: ChatMessage): string {
  const file = fileOf(message);
  // A file is named by its file name even when it has a caption. Text of spaces alone falls back
  // to the general word.
  const title = file ? `Файл: ${file.name || UNNAMED_FILE}` : message.text.trim() || "Сообщение";
  return ellipsize(title, MAX_TITLE_LENGTH);
}

function copyLabel({ message, selectedText }: MenuMessage): string {
  // The order is the precedence: selected text wins over everything, then a plain message's text,
  // then a file's caption, and last its name.
  if (selectedText) return "Скопировать выделенное";
  if (!fileOf(message)) return "Скопировать текст";
  return captionOf(message) ? "Скопировать подпись" : "Скопировать имя файла";
}

function isOwn({ selfId }: AppState, message: ChatMessage): boolean {
  // A message without a server id does not count as own yet, so editing it and deleting it for
  // everyone are not offered until it has one.
  return serverMessageId(message) !== null && message.kind === "out" && message.from === selfId;
}

/** For an item that puts something into the composer. */
function needsComposer({ editing }: AppState, message: ChatMessage) {
  // While another message is being edited the composer is taken, so replying and quoting are
  // disabled.
  return { disabled: message.kind === "sys" || editing !== null };
}

function heldBackItems({ selfId }: AppState, message: ChatMessage): ItemGroup {
  if (!isHeldBack(message)) return [];
  const disabled = selfId === null;
  // A message that waits for the recipient to come online has no time to change, so it gets only
  // the first item.
  return [
    item("msg_send_now", "Отправить сейчас", "⚡", { disabled }),
    !message.whenOnline && item("msg_schedule_edit", "Изменить время…", "🗓", { disabled }),
  ];
}

function selectItem({ chatSelection }: AppState, { chatKey, message }: MenuMessage): ContextMenuItem {
  const key = messageSelectionKey(message);
  // The selection belongs to one chat, so a matching message key counts only if the chat matches
  // as well.
  const selected = key !== null && chatSelection?.key === chatKey && chatSelection.ids.includes(key);
  // A message that is already selected can always be deselected, even if it would no longer be
  // worth selecting.
  const disabled = key === null || !(selected || isWorthSelecting(message));
  return item("msg_select_toggle", selected ? "Снять выбор" : "Выбрать", selected ? "☑️" : "✅", { disabled });
}

function conversationItems(state: AppState, subject: MenuMessage): ItemGroup {
  const composer = needsComposer(state, subject.message);
  // Forwarding is stricter than replying: a file that has not been sent yet can be answered but
  // not forwarded.
  const disabled = composer.disabled || isFileUnsent(subject.message);
  // Counts only the loaded lines that come after the message. At zero the item for viewing replies
  // is left out.
  const replies = findRepliesToMessage(state.conversations[subject.chatKey] ?? [], subject.message).length;
  return [
    item("msg_reply", "Ответить", "↩", { ...composer, subLabel: "Начать ответ в этом чате" }),
    replies > 0 && item("msg_view_replies", `Ответы (${replies})`, "🧵", { subLabel: "Показать ветку ответов" }),
    item("msg_forward", "Переслать", "↪", { disabled, subLabel: "Отправить в другой чат" }),
    item("msg_copy", copyLabel(subject), "📋", { disabled: subject === MISSING }),
    selectItem(state, subject),
  ];
}

function pinItem({ pinnedMessages }: AppState, { chatKey, message }: MenuMessage): ContextMenuItem {
  // Pins are looked up by server id. Without one the message counts as not pinned, and the item is
  // shown disabled.
  const id = serverMessageId(message);
  return id !== null && isMessagePinned(pinnedMessages, chatKey, id)
    ? item("msg_pin_toggle", "Открепить", "📍", { subLabel: "Убрать из верхней панели" })
    : item("msg_pin_toggle", "Закрепить", "📌", { subLabel: "Показать наверху чата", disabled: id === null });
}

function editItem(state: AppState, { attachment }: ChatMessage): ContextMenuItem {
  const icon = state.selected?.kind === "board" ? "✏️" : "🛠️";
  return item("msg_edit", attachment ? "Изменить подпись…" : "Изменить…", icon, needsServer(state));
}

function downloadItem(state: AppState, { fileId, name, mime, size }: FileAttachment): ContextMenuItem {
  // A transfer already known for this file fills in the type or size that the attachment lacks.
  const transfer = fileId ? findTransfer(state, fileId) : undefined;
  // With a URL at hand the file can be opened without the server, so the item stays enabled
  // offline and its label offers opening too.
  const atHand = Boolean(transfer?.url);
  const subLabel = name.trim() || UNNAMED_FILE;
  const badge = fileBadge(subLabel, mime || transfer?.mime);
  const bytes = size || transfer?.size;
  // Sizes are rounded to whole units: 1536 bytes give 1.5 and are shown as "2 KB". If neither
  // source knows the size, or it is 0, only the badge's label is shown. Without a file id the item
  // is disabled whatever the connection.
  const extras = {
    subLabel,
    meta: bytes ? `${badge.label} · ${Math.round(bytes / KIB)} KB` : badge.label,
    disabled: !fileId || !(atHand || canAskServer(state)),
  };
  return badge.kind === "pdf"
    ? item("msg_download", atHand ? "Открыть PDF / скачать" : "Скачать PDF", "PDF", extras)
    : item("msg_download", atHand ? "Открыть / скачать файл" : "Скачать файл", "⬇", extras);
}

function detailItems(state: AppState, { message, selectedText }: MenuMessage): ItemGroup {
  // Needs both a server id and at least one entry in the counts, so a message without reactions
  // gets no such item.
  const hasReactions = serverMessageId(message) !== null && Object.keys(message.reactions?.counts ?? {}).length > 0;
  return [
    selectedText !== "" && item("msg_quote", "Цитировать выделенное", "❝", needsComposer(state, message)),
    selectedText !== "" && item("msg_search_selection", "Искать выделенное", "🔍"),
    hasReactions && item("msg_reactions", "Реакции…", "😊"),
    captionOf(message) !== "" && item("msg_translate", "Перевести", "🌐"),
    message.from !== "" && item("msg_profile", "Профиль отправителя", "👤", needsServer(state)),
  ];
}

/**
 * The placeholder is recognised by identity (`subject === MISSING`), so it must be passed on as
 * the same object. A copy of it would enable copying and local deletion.
 */
export function messageMenu(state: AppState, subject = MISSING): MenuModel {
  const { message } = subject;
  // Decides on two items: editing, which is shown disabled when the server can't be asked, and
  // deletion for everyone, which is then left out altogether.
  const own = isOwn(state, message);
  const file = fileOf(message);
  return {
    title: messageTitle(message),
    subject,
    reactionBar: { emojis: DEFAULT_REACTION_ORDER, active: message.reactions?.mine ?? null },
    groups: [
      heldBackItems(state, message),
      conversationItems(state, subject),
      [pinItem(state, subject), own && editItem(state, message)],
      [file !== undefined && downloadItem(state, file)],
      detailItems(state, subject),
      [
        item("msg_delete_local", "Удалить у меня", "🧹", { danger: true, disabled: subject === MISSING }),
        own && canAskServer(state) && item("msg_delete", "Удалить", "🗑️", { danger: true }),
      ],
    ],
  };
}
