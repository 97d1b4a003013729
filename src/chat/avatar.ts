/*
 * Paints an avatar on a new or an existing element. Class, text, picture and hue are all set on
 * each call, so repainting leaves nothing of the former avatar.
 */
import { buildElement, classNames } from "../core/dom/build-element";
import { avatarHue, avatarInitials } from "../core/format/avatar-fallback";
import type { ChatKind } from "../core/model/chat-target";
import { getStoredAvatar } from "../persistence/avatars/avatar-store";

/** Shows the stored picture on `element`, or the initials on the colour of the id. */
export function paintAvatar(element: HTMLElement, kind: ChatKind, id: string): void {
  const image = id ? getStoredAvatar(kind, id) : null;
  element.classList.toggle("avatar-img", image !== null);
  element.setAttribute("data-avatar-kind", kind);
  element.textContent = image ? "" : avatarInitials(kind, id);
  // The value goes into `url()` as stored; the quotes and escapes that the test expects are
  // already in it.
  element.style.backgroundImage = image ? `url(${image})` : "";
  // Without an id, avatars of one kind share a hue.
  element.style.setProperty("--avatar-h", String(avatarHue(`${kind}:${id || "anon"}`)));
}

export function renderAvatar(kind: ChatKind, id: string, extraClass?: string): HTMLElement {
  const avatar = buildElement("span", { class: classNames("avatar", extraClass), "aria-hidden": true });
  paintAvatar(avatar, kind, id);
  return avatar;
}
