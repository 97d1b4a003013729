import { buildElement, classNames } from "../core/dom/build-element";
import { avatarHue, avatarInitials } from "../core/format/avatar-fallback";
import type { ChatKind } from "../core/model/chat-target";
import { getStoredAvatar } from "../persistence/avatars/avatar-store";

/** The image comes from a peer: as one escaped string it cannot close the `url()` and add a remote one. */
function cssUrl(address: string): string {
  const escaped = address.replace(/["\\\n\r\f]/g, (character) => `\\${character.charCodeAt(0).toString(16)} `);
  return `url("${escaped}")`;
}

/** Shows the stored picture on `element`, or the initials on the colour of the id. */
export function paintAvatar(element: HTMLElement, kind: ChatKind, id: string): void {
  const image = id ? getStoredAvatar(kind, id) : null;
  element.classList.toggle("avatar-img", image !== null);
  element.setAttribute("data-avatar-kind", kind);
  element.textContent = image ? "" : avatarInitials(kind, id);
  element.style.backgroundImage = image ? cssUrl(image) : "";
  element.style.setProperty("--avatar-h", String(avatarHue(`${kind}:${id || "anon"}`)));
}

export function renderAvatar(kind: ChatKind, id: string, extraClass?: string): HTMLElement {
  const avatar = buildElement("span", { class: classNames("avatar", extraClass), "aria-hidden": true });
  paintAvatar(avatar, kind, id);
  return avatar;
}
