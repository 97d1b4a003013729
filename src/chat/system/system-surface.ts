/*
 * Turns a group or board invitation into a card with its room, sender, description, rules and
 * three answers. The exported function receives the element that already shows the plain line, and
 * swaps its content only if a card could be built. What differs between the two kinds of room is
 * looked up by the payload's kind, so the rendering is shared.
 */
import { buildElement } from "../../core/dom/build-element";
import { formatDisplayLabel } from "../../core/format/labels";
import type { BoardInvite, GroupInvite } from "../../core/model/action-payload";
import type { ChatMessage } from "../../core/model/message";
import { joinWithBreaks } from "../text/linkified-text";
import { type Answer, renderMessageActionButton } from "./action-buttons";

type Invite = GroupInvite | BoardInvite;

/**
 * `room` becomes part of the action names and of the data attribute: "group" leads to
 * "group-invite-accept" and "data-group-id".
 */
const ROOM_WORDS = {
  group_invite: { room: "group", title: "Приглашение в чат", noun: "Чат" },
  board_invite: { room: "board", title: "Приглашение в доску", noun: "Доска" },
} as const;

function renderSection(title: string, text: string | null): HTMLElement | null {
  if (!text?.trim()) return null;
  // Line breaks survive as separate parts: "a\r\nb" is shown on two lines.
  const lines = text.trim().split(/\r?\n/);
  return buildElement("div", { class: "invite-section" }, [
    buildElement("div", { class: "invite-section-title" }, [title]),
    buildElement("div", { class: "msg-pre" }, joinWithBreaks(lines.map((line) => [line]))),
  ]);
}

function renderAnswers({ kind, from }: Invite, roomId: string): HTMLElement {
  const { room } = ROOM_WORDS[kind];
  const answers: Answer[] = [
    { label: "Вступить", action: `${room}-invite-accept`, accent: "btn-primary" },
    { label: "Отклонить", action: `${room}-invite-decline` },
    { label: "Спам", action: `${room}-invite-block`, accent: "btn-danger" },
  ];
  // The sender may be missing, in which case null is passed on; the room id has been checked by
  // the caller.
  const data = { [`data-${room}-id`]: roomId, "data-from": from || null };
  const buttons = answers.map((answer) => renderMessageActionButton(answer, data, "invite-action-btn"));
  return buildElement("div", { class: "invite-actions" }, buttons);
}

function renderInviteCard(invite: Invite, text: string): HTMLElement | null {
  const roomId = invite.kind === "group_invite" ? invite.groupId : invite.boardId;
  // Without an id the answers could not name their room, so there is no card and the plain line
  // remains.
  if (!roomId) return null;
  const { title, noun } = ROOM_WORDS[invite.kind];
  const metaLine = (line: string) => buildElement("div", { class: "invite-meta-line" }, [line]);
  // Used twice below: as children of the card, and to decide whether the note about missing
  // details is shown.
  const sections = [renderSection("Описание", invite.description), renderSection("Правила", invite.rules)];
  return buildElement("div", { class: "invite-card" }, [
    buildElement("div", { class: "invite-title" }, [text.trim() || title]),
    buildElement("div", { class: "invite-meta" }, [
      metaLine(`${noun}: ${formatDisplayLabel(invite.name, invite.handle, roomId)}`),
      invite.from !== "" && metaLine(`От: ${invite.from}`),
    ]),
    ...sections,
    !sections.some(Boolean) && buildElement("div", { class: "invite-empty" }, ["Описание и правила не указаны"]),
    renderAnswers(invite, roomId),
  ]);
}

/** Replaces the plain text of an invitation by its card. Other system lines stay as they are. */
export function renderDeferredSysMessageSurface({ mount, message }: { mount: HTMLElement; message: ChatMessage }) {
  const payload = message.attachment?.kind === "action" ? message.attachment.payload : null;
  if (payload?.kind !== "group_invite" && payload?.kind !== "board_invite") return;
  const card = renderInviteCard(payload, message.text);
  // The plain body goes together with its accept and decline buttons, so they do not stand beside
  // the card's own answers.
  if (card) mount.replaceChildren(buildElement("div", { class: "msg-body" }, [card]));
}
