/*
 * Keeps one title row per createChatTitle call and updates it in place at each draw. The label
 * depends on the kind of chat, the profile button on whether the right panel shows this chat, and
 * the online class on peerOnline. The avatar is the one part that is rebuilt, and only when its
 * inputs change.
 */
import { buildElement, classNames } from "../../core/dom/build-element";
import { setChatTitle } from "../../core/dom/chat-title";
import { setAttribute, setChildren } from "../../core/dom/reconcile";
import { formatDisplayLabel } from "../../core/format/labels";
import type { ChatKind, ChatTarget } from "../../core/model/chat-target";
import { getRoomName } from "../../core/model/state/account/rooms";
import { isRightPanelOnSelectedChat } from "../../core/model/state/right-panel";
import { memoizeLast } from "../../core/same-inputs";
import { renderAvatar } from "../avatar";
import type { ChatState, ChatView } from "../chat-view";

function chatTitleText(state: ChatState, { kind, id }: ChatTarget): string {
  const { profiles } = state;
  // A direct chat is named from the profile, which may not be there yet; the id is passed along
  // for that case.
  if (kind === "dm") return `Чат с: ${formatDisplayLabel(profiles[id]?.display_name, profiles[id]?.handle, id)}`;
  const name = getRoomName(state, kind, id);
  return kind === "group" ? `Чат: ${name}` : `Доска: ${name}`;
}

/** The row with the chat's avatar, its name and the button of its profile. */
export function createChatTitle() {
  const text = buildElement("span", { class: "chat-title-text" });
  const spacer = buildElement("span", { class: "chat-title-spacer", "aria-hidden": true });
  const info = buildElement("button", { type: "button", "data-action": "chat-profile-open" }, ["ℹ\uFE0E"]);
  const row = buildElement("div", { class: "chat-title" });
  // The revision is not used for drawing. It is a parameter so that a new avatarsRev misses the
  // memo and the avatar is drawn again for the same chat.
  const avatarOf = memoizeLast((kind: ChatKind, id: string, _revision: number) => renderAvatar(kind, id));

  return function renderChatTitle({ state, target, peerOnline }: ChatView): HTMLElement {
    const active = isRightPanelOnSelectedChat(state);
    const label = active ? "Закрыть профиль чата" : "Профиль чата";
    setAttribute(info, "class", classNames("btn btn-icon chat-info-btn", active && "btn-active"));
    setAttribute(info, "title", label);
    setAttribute(info, "aria-label", label);
    // The attribute needs the word "true" or "false", since a missing aria-pressed would make this
    // an ordinary button instead of a toggle.
    setAttribute(info, "aria-pressed", String(active));
    row.classList.toggle("chat-title-online", peerOnline);
    setChatTitle(text, chatTitleText(state, target));
    setChildren(row, [avatarOf(target.kind, target.id, state.avatarsRev), text, spacer, info]);
    return row;
  };
}
