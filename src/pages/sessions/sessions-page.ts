/*
 * Builds the page that lists the account's devices, with the current session apart from the
 * others. The frame, the buttons and two empty lists are made once, and `update` then writes into
 * them whatever depends on the state. The buttons only call the callbacks passed in, so the
 * outcome of a refresh or a logout appears here when a later state reaches `update`. The cards are
 * rebuilt only when the change detector reports another device list, while the status and the
 * buttons follow each update.
 */
import { buildBlock, classNames } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { setDisabled, setText } from "../../core/dom/reconcile";
import { buildPage, focusUnlessNarrow } from "../../core/layout/page-frame";
import type { PageHandle } from "../../core/layout/page-handle";
import type { AppState } from "../../core/model/app-state";
import type { SessionDevice } from "../../core/model/directory";
import { canAskServer } from "../../core/model/state/account/online";
import { createChangeDetector } from "../../core/same-inputs";
import { buildCard } from "../cards";
import { sessionCardTitle, sessionChipText, sessionMetaLines, THIS_DEVICE } from "./session-labels";

interface SessionsPageOptions {
  onBackToProfile: () => void;
  onRefresh: () => void;
  onLogoutOthers: () => void;
}

const INTRODUCTION =
  "Здесь показаны текущая сессия и недавние устройства этого аккаунта. Основной профиль больше не раздувается этим списком.";
const IDLE_STATUS = "Здесь можно обновить список устройств и при необходимости завершить все остальные сессии.";

function buildSessionCard(session: SessionDevice): HTMLElement {
  const chipClasses = classNames("profile-session-chip chip", session.current && "profile-session-chip-current");
  const name = buildBlock("profile-session-name ellipsis", sessionCardTitle(session));
  return buildBlock(
    "profile-session-card",
    buildBlock("profile-session-head", name, buildBlock(chipClasses, sessionChipText(session))),
    ...sessionMetaLines(session).map((line) => buildBlock("profile-session-meta", line)),
  );
}

/**
 * Replaces the whole content of the list, so a session that is gone leaves no card behind. Without
 * sessions, a single block with `emptyText` takes the place of the cards.
 */
function renderSessionCards(list: HTMLElement, sessions: readonly SessionDevice[], emptyText: string): void {
  const cards = sessions.length ? sessions.map(buildSessionCard) : [buildBlock("profile-session-empty", emptyText)];
  list.replaceChildren(...cards);
}

export function createSessionsPage({ onBackToProfile, onRefresh, onLogoutOthers }: SessionsPageOptions): PageHandle {
  const status = buildBlock("profile-hint");
  const refreshButton = buildButton("btn", "Обновить список", onRefresh);
  const logoutButton = buildButton("btn btn-danger", "Выйти на других устройствах", onLogoutOthers);
  const currentList = buildBlock("profile-session-list");
  const othersList = buildBlock("profile-session-list");
  const sessionsChanged = createChangeDetector();
  const root = buildPage({ classes: "page-profile page-sessions", title: "Сессии" }, [
    buildCard("Управление сессиями", [
      buildBlock("profile-hint", INTRODUCTION),
      status,
      buildBlock("profile-actions", buildButton("btn", "К профилю", onBackToProfile), refreshButton, logoutButton),
    ]),
    buildCard("Список устройств", [
      buildBlock("profile-section-title pane-section", THIS_DEVICE),
      currentList,
      buildBlock("profile-section-title pane-section", "Другие устройства"),
      othersList,
    ]),
  ]);

  function update(state: AppState): void {
    const { sessionDevices, sessionDevicesStatus } = state;
    // Needed before the early return below, because the logout button depends on it as well as the
    // cards.
    const others = sessionDevices.filter(({ current }) => !current);
    const isOnline = canAskServer(state);
    // An empty status falls back to the idle text too, which `??` would not do.
    setText(status, sessionDevicesStatus || IDLE_STATUS);
    setDisabled(refreshButton, !isOnline);
    // With the current session alone, `others` is empty and the button stays disabled even online;
    // a second device enables it.
    setDisabled(logoutButton, !isOnline || !others.length);
    // The lines above have to run each time, as the connection and the status can change while the
    // devices stay the same. The cards are built from `sessionDevices`, so the same list needs no
    // new elements.
    if (!sessionsChanged(sessionDevices)) return;
    const own = sessionDevices.filter(({ current }) => current);
    renderSessionCards(currentList, own, "Текущая сессия появится здесь после первого обновления.");
    renderSessionCards(othersList, others, "Других активных устройств сейчас нет.");
  }

  return { root, update, focus: () => focusUnlessNarrow(refreshButton) };
}
