/*
 * Shows read-only facts about a room as rows of label and value, in three cards: general facts,
 * the viewer's role and the invite link. A card is described by a table of labels and reader
 * functions, and each update runs the readers on the new view and writes their results into
 * elements made once. The invite card adds a copy button, which keeps the latest handle between
 * updates and shows the outcome in its own label for a short time.
 */
import { createDebouncer } from "../../core/async/debounce";
import { buildBlock } from "../../core/dom/build-element";
import { setDisabled, setText } from "../../core/dom/reconcile";
import { NO_LABEL } from "../../core/format/labels";
import type { RoomKind } from "../../core/model/chat-target";
import { copyText } from "../../core/platform/clipboard";
import { buildCard, buildFact, buildFactValue, type Section } from "../cards";
import { NO_LINK, ROOM_TEXTS, type RoomButtonMaker, type RoomView } from "./room-view";

const COPY_LABEL = "Копировать";
/**
 * How long the outcome of a copy stays on the button before the usual label returns.
 */
const COPY_STATUS_MS = 1200;

/**
 * The order of the keys is the order of the rows.
 */
type Facts = Record<string, (view: RoomView) => string>;

/**
 * Without an open room there is nothing to tell. In a board only the owner writes; in a group a
 * single entry in `post_banned` is enough for "Ограничено", while a missing or empty list means
 * everybody.
 */
function describeWriters({ id, kind, room }: RoomView): string {
  if (!id) return NO_LABEL;
  if (kind === "board") return "Только владелец";
  return room?.post_banned?.length ? "Ограничено" : "Все участники";
}

/**
 * Ownership is asked first, since an owner may be a member as well and should read as owner.
 */
function describeRole({ isOwner, isMember }: RoomView): string {
  if (isOwner) return "Владелец";
  return isMember ? "Участник" : "Гость";
}

function createFactsCard(title: string, facts: Facts, valueClass?: string): Section<RoomView> {
  // Each value element stays paired with its reader, so an update changes texts and leaves the
  // elements in place.
  const rows = Object.entries(facts).map(([label, read]) => ({ label, read, value: buildFactValue(valueClass) }));
  return {
    root: buildCard(title, [buildBlock("profile-facts", ...rows.map(({ label, value }) => buildFact(label, value)))]),
    update(view) {
      for (const { value, read } of rows) setText(value, read(view));
    },
  };
}

export function createRoomFactsCard(kind: RoomKind): Section<RoomView> {
  return createFactsCard(ROOM_TEXTS[kind].word, {
    Владелец: ({ room }) => room?.owner_id || NO_LABEL,
    Писать: describeWriters,
    Ссылка: ({ handle }) => handle || NO_LABEL,
  });
}

export function createRolesCard(): Section<RoomView> {
  return createFactsCard("Роли и доступ", {
    "Ваша роль": describeRole,
    Участник: ({ isMember }) => (isMember ? "Да" : "Нет"),
  });
}

export function createInviteLinkCard(roomButton: RoomButtonMaker): Section<RoomView> {
  const facts: Facts = { Ссылка: ({ handle }) => handle || NO_LINK, ID: ({ id }) => id || NO_LABEL };
  const card = createFactsCard("Инвайт‑ссылка", facts, "profile-text");
  const copyButton = roomButton("btn", COPY_LABEL, copyRoomInviteLink);
  // Each copy schedules the reset anew, so after quick repeated clicks the label returns once,
  // counted from the last outcome.
  const labelReset = createDebouncer(() => setText(copyButton, COPY_LABEL), COPY_STATUS_MS);
  // Written by `update` and read at the click, so the copy uses the handle of the latest view.
  let handle = "";
  card.root.append(buildBlock("profile-actions", copyButton));

  async function copyRoomInviteLink(roomId: string): Promise<void> {
    // Shown at once, as the clipboard may take a while to answer.
    setText(copyButton, "Копируем…");
    // A room without a handle is copied by its id, the other value that the card shows.
    setText(copyButton, (await copyText(handle || roomId)) ? "Скопировано" : "Не удалось");
    labelReset.schedule();
  }

  function update(view: RoomView): void {
    handle = view.handle;
    card.update(view);
    setDisabled(copyButton, !view.id);
  }

  return { root: card.root, update };
}
