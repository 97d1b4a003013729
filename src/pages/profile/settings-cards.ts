/*
 * Builds the settings cards of the profile page: appearance, notifications, sessions and the app's
 * own update. Each factory creates its elements once and returns a root with an `update` that only
 * adjusts texts, disabled states and chosen buttons. Clicks go straight to the callbacks in the
 * options; a switch does not mark itself, but waits for the changed state to come back through
 * `update`. What depends on the browser is checked once, when the card is created.
 */
import { type Attributes, buildBlock, buildElement } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { setAttribute, setDisabled, setText } from "../../core/dom/reconcile";
import type { AppState, Theme } from "../../core/model/app-state";
import { canAskServer } from "../../core/model/state/account/online";
import { idListSignature } from "../../core/model/state/signatures";
import { isServiceWorkerUsable } from "../../core/platform/updates/service-worker-support";
import { createChangeDetector } from "../../core/same-inputs";
import { buildCard, type Section } from "../cards";
import type { ProfilePageOptions } from "./profile-options";
import { describePush, describeSessions } from "./profile-summary";

const SESSIONS_IDLE_STATUS =
  "Список устройств и управление сессиями открываются отдельно, чтобы профиль оставался компактным.";

/**
 * The empty default serves lines whose text is set by the first `update`.
 */
const buildHint = (text = "") => buildBlock("profile-hint", text);

/**
 * A `label` element needs a control to point to, so a control without an id, such as a group of
 * buttons, gets a plain `div` as its caption. The id must therefore be set before the control is
 * passed in.
 */
function buildSetting(label: string, control: HTMLElement, hint: HTMLElement): HTMLElement {
  const caption = buildElement(control.id ? "label" : "div", { class: "modal-label", for: control.id || null }, [
    label,
  ]);
  return buildBlock("profile-setting", caption, control, hint);
}

/** Two buttons of which exactly one is chosen. */
function createChoice(attributes: Attributes, first: HTMLButtonElement, second: HTMLButtonElement) {
  function choose(isFirst: boolean): void {
    for (const button of [first, second]) {
      // Both comparisons must agree: for `isFirst` false, the first button gives true === false
      // and is not chosen, the second gives false === false and is.
      const isChosen = (button === first) === isFirst;
      button.classList.toggle("btn-active", isChosen);
      // The class alone shows the choice only to the eye; this tells it to assistive technology.
      setAttribute(button, "aria-pressed", String(isChosen));
    }
  }

  return {
    root: buildElement("div", { role: "group", ...attributes }, [first, second]),
    buttons: [first, second],
    choose,
  };
}

/**
 * The "on" button goes first, so `choose(true)` marks it and the enabled flags of the state can be
 * passed in as they are.
 */
function createSwitch(label: string, hint: string, onEnable: () => void, onDisable: () => void) {
  const attributes = { class: "profile-actions segmented", "aria-label": label };
  const choice = createChoice(attributes, buildButton("btn", "Вкл", onEnable), buildButton("btn", "Выкл", onDisable));
  // The new root, with caption and hint, replaces the one spread from the choice. `buttons` and
  // `choose` still act on the same two buttons inside it.
  return { ...choice, root: buildSetting(label, choice.root, buildHint(hint)) };
}

export function createAppearanceCard({ onThemeChange, onSkinChange }: ProfilePageOptions): Section {
  const themeButton = (text: string, theme: Theme) =>
    buildButton("btn", text, () => onThemeChange(theme), { "data-theme": theme });
  const toggle = createChoice(
    { class: "theme-toggle segmented", "aria-label": "Тема" },
    themeButton("Светлый", "light"),
    themeButton("Тёмный", "dark"),
  );
  const selector = buildElement("select", { id: "profile-skin", class: "modal-input" });
  // Remembers the last list of skins, so that the options are not rebuilt on each update, which
  // would disturb a selector in use.
  const skinsChanged = createChangeDetector();
  selector.addEventListener("change", () => onSkinChange(selector.value));

  function update({ skins, skin, theme }: AppState): void {
    const isNewList = skinsChanged(idListSignature(skins));
    if (isNewList)
      selector.replaceChildren(...skins.map(({ id, title }) => buildElement("option", { value: id }, [title])));
    // A focused selector is left alone, since the user may be moving through its options. After a
    // rebuild the value is set in spite of the focus, because replacing the options has dropped
    // the earlier selection.
    if (selector.value !== skin && (isNewList || document.activeElement !== selector)) selector.value = skin;
    // Any theme other than "light" marks the second button.
    toggle.choose(theme === "light");
  }

  const settings = [
    buildSetting("Тема", toggle.root, buildHint("Быстрое переключение темы (светлая/тёмная)")),
    buildSetting("Скин интерфейса", selector, buildHint("Скин хранится локально в браузере и применяется сразу")),
  ];
  return { root: buildCard("Оформление", settings, "profile-card-appearance"), update };
}

export function createNotificationsCard(options: ProfilePageOptions): Section {
  const pushOn = buildButton("btn btn-primary", "Включить", options.onPushEnable);
  const pushOff = buildButton("btn", "Выключить", options.onPushDisable);
  const pushStatus = buildHint();
  const inApp = createSwitch(
    "Уведомления в приложении",
    "Показывать уведомления, когда вкладка скрыта (без Push)",
    options.onNotifyInAppEnable,
    options.onNotifyInAppDisable,
  );
  const sound = createSwitch(
    "Звук уведомлений",
    "Звук работает, когда приложение открыто (Push‑звук зависит от ОС)",
    options.onNotifySoundEnable,
    options.onNotifySoundDisable,
  );
  // Optional chaining covers browsers that have no `Notification` at all, where reading the method
  // directly would throw.
  const canNotify = typeof globalThis.Notification?.requestPermission === "function";
  // Only the in-app switch is tied to this check; the sound switch stays usable without
  // notification support.
  for (const button of inApp.buttons) setDisabled(button, !canNotify);

  function update(state: AppState): void {
    const { pwaPushSupported, pwaPushPublicKey, pwaPushSubscribed } = state;
    setText(pushStatus, describePush(state));
    // A denied permission does not disable this button; the status line above it tells of the
    // denial instead.
    setDisabled(pushOn, !pwaPushSupported || !pwaPushPublicKey || pwaPushSubscribed);
    // The server key is not asked for here, so an existing subscription can be ended even when the
    // server offers no key.
    setDisabled(pushOff, !pwaPushSupported || !pwaPushSubscribed);
    inApp.choose(state.notifyInAppEnabled);
    sound.choose(state.notifySoundEnabled);
  }

  const push = buildSetting("Уведомления (PWA)", buildBlock("profile-actions", pushOn, pushOff), pushStatus);
  return { root: buildCard("Уведомления", [push, inApp.root, sound.root], "profile-card-notifications"), update };
}

export function createSessionsCard({ onOpenSessionsPage }: ProfilePageOptions): Section {
  const status = buildHint();
  const summary = buildHint();
  const openButton = buildButton("btn", "Открыть сессии", onOpenSessionsPage);

  function update(state: AppState): void {
    // An empty status falls back to the general explanation, so the line is never blank.
    setText(status, state.sessionDevicesStatus || SESSIONS_IDLE_STATUS);
    setText(summary, describeSessions(state).summary);
    // Follows the connection on each update, since the button is of use only while the server can
    // be asked.
    setDisabled(openButton, !canAskServer(state));
  }

  return { root: buildCard("Сессии", [status, summary, buildBlock("profile-actions", openButton)]), update };
}

export function createAppCard({ onForcePwaUpdate }: ProfilePageOptions): Section {
  const canUpdate = isServiceWorkerUsable();
  const updateButton = buildButton("btn btn-primary", "Принудительно обновить PWA", onForcePwaUpdate);
  // This text stays for good where service workers cannot be used, because `update` then returns
  // before touching it.
  const line = buildHint("PWA обновления не поддерживаются в этом браузере");
  setDisabled(updateButton, !canUpdate);

  function update({ pwaUpdateAvailable }: AppState): void {
    // Without this return the line would promise an update check next to a button that is
    // disabled.
    if (!canUpdate) return;
    if (pwaUpdateAvailable) setText(line, "Доступно обновление PWA — нажмите, чтобы применить");
    else setText(line, "Принудительно проверяет обновления и перезапускает PWA");
  }

  const setting = buildSetting("Обновление PWA", buildBlock("profile-actions", updateButton), line);
  return { root: buildCard("Приложение", [setting], "profile-card-pwa"), update };
}
