/*
 * Shows one user's profile, read only, with a button that opens a chat with that user. Each update
 * takes the viewed id from the state, looks up its profile and puts placeholders where the profile
 * is unknown or a field is blank. The id is also written to the root element, and the button reads
 * it from there when pressed.
 */
import { buildBlock } from "../core/dom/build-element";
import { buildButton } from "../core/dom/button";
import { focusElement } from "../core/dom/focus";
import { setAttribute, setDisabled, setText } from "../core/dom/reconcile";
import { formatHandle, NO_LABEL } from "../core/format/labels";
import { buildPage } from "../core/layout/page-frame";
import type { PageHandle } from "../core/layout/page-handle";
import type { AppState } from "../core/model/app-state";
import { isMobileLikeUi } from "../core/platform/device/device-traits";
import { buildCard, buildFact, buildFactValue, buildHeadPicture, createIdentityRow, NO_HANDLE } from "./cards";

/** A user's profile, as far as the client knows it. In a group, that may be one's own. */
export function createUserPage({ onOpenChat }: { onOpenChat: (userId: string) => void }): PageHandle {
  // Decided once, when the page is created; a later change of device traits has no effect on it.
  const takesFocus = !isMobileLikeUi();
  const identity = createIdentityRow(buildHeadPicture("Аватар контакта"));
  // openChat can be passed before its declaration because functions are hoisted, and it reads root
  // only on a click, when root is set.
  const messageButton = buildButton("btn btn-primary", "Сообщение", openChat);
  const status = buildFactValue();
  const bio = buildFactValue("profile-bio-text");
  const root = buildPage({ classes: "page-profile page-user", title: "Контакт" }, [
    buildBlock("profile-card profile-head", identity.root),
    buildBlock("page-actions", messageButton),
    buildCard("О пользователе", [buildFact("Статус", status), buildFact("О себе", bio)]),
  ]);

  function openChat(): void {
    if (root.dataset.userId) onOpenChat(root.dataset.userId);
  }

  function renderUserPage({ userViewId, selfId, profiles, avatarsRev }: AppState): void {
    const id = userViewId ?? "";
    const profile = profiles[id];
    setAttribute(root, "data-user-id", id);
    // Blank strings count as missing here: the name falls back to the id, and to NO_LABEL when
    // there is no id either.
    identity.update({
      target: { kind: "dm", id },
      avatarsRev,
      name: profile?.display_name || id || NO_LABEL,
      handle: formatHandle(profile?.handle) || NO_HANDLE,
      id,
    });
    setText(status, profile?.status || NO_LABEL);
    setText(bio, profile?.bio || NO_LABEL);
    // Covers both a page without a viewed user and the user's own profile.
    setDisabled(messageButton, !id || id === selfId);
  }

  return { root, update: renderUserPage, focus: () => focusElement(takesFocus ? messageButton : null) };
}
