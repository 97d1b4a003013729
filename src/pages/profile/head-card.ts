/*
 * Builds the upper part of the user's own profile page: a head card with picture, identity,
 * summary pills and picture buttons, and a grid of insight cards. State flows downwards: the page
 * calls update on the outer section, which passes the same state on to its inner parts. Choices of
 * a picture flow the other way, through the callbacks in the options.
 */
import { buildBlock, buildElement } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { setDisabled, setText } from "../../core/dom/reconcile";
import { formatHandle } from "../../core/format/labels";
import type { AppState } from "../../core/model/app-state";
import { getOwnProfile } from "../../core/model/state/account/own-profile";
import { createIdentityRow, HEAD_AVATAR_CLASSES, NO_HANDLE, type Section } from "../cards";
import type { ProfilePageOptions } from "./profile-options";
import { describeChannel, describeCompleteness, describeSessions, getOwnStatus, type Insight } from "./profile-summary";

function buildImageChooser(onChoose: (file: File | null) => void): HTMLInputElement {
  const chooser = buildElement("input", { type: "file", accept: "image/*", class: "hidden" });
  chooser.addEventListener("change", () => {
    // The reset lets the same file be chosen again, but it also empties the list.
    const file = chooser.files?.[0] ?? null;
    chooser.value = "";
    // Passes null when the list of files is empty, so the callback has to accept that.
    onChoose(file);
  });
  return chooser;
}

function createSummaryPills(): Section {
  const statusText = buildElement("span", { class: "ellipsis" });
  const status = buildBlock("profile-pill profile-pill-status chip", statusText);
  const theme = buildBlock("profile-pill chip");
  const sessions = buildBlock("profile-pill chip");

  function update(state: AppState): void {
    const ownStatus = getOwnStatus(state);
    // An empty status gets a sentence of its own, and the pill is muted to match.
    setText(statusText, ownStatus ? `Статус: ${ownStatus}` : "Статус не задан");
    status.classList.toggle("is-muted", !ownStatus);
    // Any theme value other than "light" is labelled as dark.
    setText(theme, state.theme === "light" ? "Светлая тема" : "Тёмная тема");
    // The sessions card in createOverview uses the same summary but shows its value and detail, so
    // the two cannot disagree.
    setText(sessions, describeSessions(state).pill);
  }

  const attributes = { class: "profile-summary", role: "group", "aria-label": "Сводка профиля" };
  return { root: buildElement("div", attributes, [status, theme, sessions]), update };
}

export function createHeadCard({ onAvatarSelect, onAvatarClear }: ProfilePageOptions): Section {
  const chooser = buildImageChooser(onAvatarSelect);
  // Shared by the picture and the upload button. The file input itself is hidden and opens only
  // through this click.
  const choose = () => chooser.click();
  // The button has no caption, so the label is what gives it a name for screen readers.
  const avatar = buildButton(HEAD_AVATAR_CLASSES, "", choose, { "aria-label": "Аватар профиля" });
  const clearButton = buildButton("btn btn-danger", "Удалить", onAvatarClear);
  const pills = createSummaryPills();
  const identity = createIdentityRow(avatar, pills.root);

  function update(state: AppState): void {
    const profile = getOwnProfile(state);
    // The picture goes by selfId and need not wait for the profile, while the id line takes its
    // value from the profile and stays blank until there is one.
    identity.update({
      target: { kind: "dm", id: state.selfId ?? "" },
      avatarsRev: state.avatarsRev,
      name: profile?.display_name || "Без имени",
      handle: formatHandle(profile?.handle) || NO_HANDLE,
      id: profile?.id ?? "",
    });
    pills.update(state);
    const isOnServer = Boolean(profile?.avatar_rev && profile.avatar_mime);
    // Comes after identity.update, because the class read here sits on the avatar element that the
    // update may repaint. The button is enabled when the profile has both a picture revision and a
    // mime, or when the element already shows a picture.
    setDisabled(clearButton, !isOnServer && !avatar.classList.contains("avatar-img"));
  }

  const actions = buildBlock(
    "profile-head-actions profile-actions",
    buildButton("btn", "Загрузить…", choose),
    clearButton,
    chooser,
  );
  return { root: buildBlock("profile-card profile-head", identity.root, actions), update };
}

/**
 * Calls describe with the state on each update and keeps nothing between calls. A classes argument
 * replaces the default instead of adding to it, which is why the primary card names the base class
 * again.
 */
function createInsightCard(
  label: string,
  describe: (state: AppState) => Insight,
  classes = "profile-insight-card",
): Section {
  const value = buildBlock("profile-insight-value");
  const detail = buildBlock("profile-insight-detail");

  function update(state: AppState): void {
    const insight = describe(state);
    setText(value, insight.value);
    setText(detail, insight.detail);
  }

  return { root: buildBlock(`${classes} card`, buildBlock("profile-insight-label", label), value, detail), update };
}

export function createOverview(): Section {
  // The order in this array is the order on the page.
  const cards = [
    createInsightCard("Профиль", describeCompleteness, "profile-insight-card profile-insight-card-primary"),
    createInsightCard("Связь", describeChannel),
    createInsightCard("Сессии", describeSessions),
  ];
  const attributes = { class: "profile-insight-grid", role: "group", "aria-label": "Ключевые настройки профиля" };
  return {
    root: buildElement(
      "div",
      attributes,
      cards.map(({ root }) => root),
    ),
    update(state) {
      for (const card of cards) card.update(state);
    },
  };
}
