/*
 * Draws the top bar and the strip of function keys, building the elements of a layout once and
 * changing them in place at later draws. Each draw derives one model from the state and hands it
 * to both sides, then refreshes the key strip if the device kind or the sign-in has changed. The
 * right side also remembers things between draws: a timer that fades routine news, the news it
 * last timed and the buttons of the last toast.
 */
import { createDebouncer } from "../../core/async/debounce";
import { buildElement, classNames } from "../../core/dom/build-element";
import { setChatTitle } from "../../core/dom/chat-title";
import { setAttribute, setChildren, setDisabled, setText } from "../../core/dom/reconcile";
import { joinDetails } from "../../core/format/details";
import { NO_CONNECTION } from "../../core/guards";
import type { AppLayout } from "../../core/layout/app-layout";
import type { AppState } from "../../core/model/app-state";
import type { Toast } from "../../core/model/dialogs/toast";
import { canAskServer, type DrawnState } from "../../core/model/state/account/online";
import { isMobileLikeUi } from "../../core/platform/device/device-traits";
import { getMeetBaseUrl } from "../../core/platform/network/endpoints";
import { parseBuildId } from "../../core/platform/updates/build-id";
import { createChangeDetector, memoizeLast } from "../../core/same-inputs";
import { getHeaderNavModel, type HeaderNavModel } from "./header-nav-model";
import { isRoutineStatus } from "./routine-status";

const MAX_TOAST_ACTIONS = 2;
const ROUTINE_NEWS_MS = 6000;

const HOTKEYS = { F1: "info", F2: "профиль", F5: "чат+", F6: "доска+", F7: "файлы" };

type DrawHeaderSide = (state: AppState, model: HeaderNavModel) => void;

function createLeftSide(host: HTMLElement): DrawHeaderSide {
  const navButton = buildElement("button", { class: "nav-toggle hk-btn btn-icon", type: "button" });
  const ownId = buildElement("span", { class: "hdr-id" });
  const version = buildElement("span", { class: "hdr-ver" });
  const title = buildElement("span", { class: "hdr-title ellipsis", role: "heading", "aria-level": 1 });
  const label = buildElement("span", { class: "hdr-label" }, ["Ваш ID: "]);
  const separator = buildElement("span", { class: "hdr-sep" }, [" | "]);
  host.replaceChildren(navButton, " ", label, ownId, "  ", version, separator, title);

  return (state, model) => {
    setAttribute(navButton, "data-action", model.navAction);
    setAttribute(navButton, "title", model.navTitle);
    setAttribute(navButton, "aria-label", model.navAria);
    setText(navButton, model.navIcon);
    // selfId wins over the remembered ID, and a dash stands in when both are empty.
    setText(ownId, state.selfId || state.authRememberedId || "—");
    setText(version, `v${parseBuildId(state.clientVersion).version || "—"}`);
    setAttribute(version, "title", state.serverVersion ? `srv ${state.serverVersion}` : null);
    setChatTitle(title, model.pageTitle);
  };
}

function renderToastActions(toast: Toast | null): HTMLElement | null {
  // The dismissal is filtered out before the cut, or it could take one of the two places: dismiss,
  // a, b, c must give a and b.
  const actions = toast?.actions.filter(({ id }) => id !== "dismiss").slice(0, MAX_TOAST_ACTIONS) ?? [];
  const buttons = actions.map(({ id, label, primary }) => {
    const classes = classNames("btn btn-small hdr-status-action", primary && "hdr-status-action-primary btn-primary");
    const attributes = { type: "button", "data-action": "toast-action", "data-toast-id": id, title: label };
    return buildElement("button", { class: classes, ...attributes }, [label]);
  });
  return buttons.length > 0 ? buildElement("span", { class: "hdr-status-actions" }, buttons) : null;
}

function actionButton(action: string, title: string, icon: string): HTMLButtonElement {
  const attributes = { type: "button", title, "aria-label": title, "data-action": action, "data-icon": icon };
  return buildElement("button", { class: "hdr-action btn-icon", ...attributes });
}

function authButton(): HTMLButtonElement {
  const title = "Войти или зарегистрироваться";
  const attributes = { type: "button", title, "aria-label": title, "data-action": "auth-open" };
  return buildElement("button", { class: "hdr-auth btn btn-small btn-primary", ...attributes }, ["Войти"]);
}

function createRightSide(host: HTMLElement): DrawHeaderSide {
  const status = buildElement("span", { class: "hdr-status", role: "status" });
  // The class is only added here; the draw function takes it off, and cancels a pending wait, when
  // the news changes.
  const fading = createDebouncer(() => status.classList.add("hdr-status-faded"), ROUTINE_NEWS_MS);
  const newsChanged = createChangeDetector();
  // The same toast gets back the element built for it, so its buttons are not replaced while other
  // state changes.
  const toastActions = memoizeLast(renderToastActions);
  const actions = buildElement("span", { class: "hdr-actions" });
  const signIn = authButton();
  const calls = [
    actionButton("call-start-audio", "Аудиозвонок", "call"),
    actionButton("call-start-video", "Видеозвонок", "video"),
  ];
  const chatMenu = actionButton("chat-topbar-menu", "Меню чата", "menu");
  // Read once per header, so an address that is set after the first draw does not enable the
  // calls.
  const hasMeetings = getMeetBaseUrl() !== "";

  return (state, { showAuthButton, showCallActions, showChatMenu }) => {
    // The buttons of a toast would say nothing without its question, so a newer status waits for their answer.
    const news = state.toast?.actions.length ? state.toast.message : state.status;
    // A toast with actions is the news itself and so lends it its kind. One without actions counts
    // only if the status repeats its message; otherwise the status is shown as plain news.
    const toastKind = state.toast?.message === news ? state.toast.kind : null;
    // Nothing else on the screen tells of an outage, so other news must not take its place for good.
    const isUntold = state.isOutage && !news.includes(NO_CONNECTION);
    // «Скопировано» becomes «Нет соединения · Скопировано», while a status that already names the
    // outage is left as it is.
    const text = isUntold ? joinDetails(NO_CONNECTION, news) : news;
    setText(status, text);
    setAttribute(status, "title", text || null);
    setAttribute(status, "data-toast", toastKind);
    status.classList.toggle("hdr-status-outage", state.isOutage);
    // What belongs to a toast is not routine, whatever its words, so it is neither cut short nor
    // faded.
    const isRoutine = !toastKind && isRoutineStatus(news);
    status.classList.toggle("hdr-status-routine", isRoutine);
    // Under a person's name, old news would read as if it were about that person.
    const fades = isRoutine && !state.isOutage;
    // A draw with the same text and the same fading leaves the timer alone; otherwise an unrelated
    // change of state would start the 6000 ms anew or bring faded news back. Comparing the fading
    // as well starts a wait when a toast goes but its text stays as the status.
    if (newsChanged(text, fades)) {
      status.classList.remove("hdr-status-faded");
      fading.cancel();
      if (fades) fading.schedule();
    }

    const shownCalls = showCallActions ? calls : [];
    // A call needs all three; when one of them fails, the buttons stay in place but disabled.
    const canStartCall = canAskServer(state) && state.modal?.kind !== "call" && hasMeetings;
    for (const button of shownCalls) setDisabled(button, !canStartCall);
    setChildren(actions, [showAuthButton && signIn, ...shownCalls, showChatMenu && chatMenu]);
    // Has to follow the filling of the actions, since hasChildNodes must see the buttons of this
    // draw; an empty group is left out of the bar.
    setChildren(host, [status, toastActions(state.toast), actions.hasChildNodes() && actions]);
  };
}

function renderHotkeys(authed: boolean): HTMLElement[] {
  return Object.entries({ ...HOTKEYS, F10: authed ? "выход" : "зайти" }).map(([key, label]) =>
    buildElement(
      "button",
      {
        class: "hk-btn",
        type: "button",
        "data-key": key,
        title: `${key} — ${label}`,
        "aria-label": `${label} (${key})`,
      },
      [
        buildElement("span", { class: "hk-kbd", "aria-hidden": true }, [key]),
        buildElement("span", { class: "hk-label", "aria-hidden": true }, [label]),
      ],
    ),
  );
}

function createHeader({ headerLeft, headerRight, hotkeys }: AppLayout) {
  const drawLeft = createLeftSide(headerLeft);
  const drawRight = createRightSide(headerRight);
  const hotkeysChanged = createChangeDetector();

  return (state: AppState) => {
    const model = getHeaderNavModel(state);
    drawLeft(state, model);
    drawRight(state, model);
    const mobile = isMobileLikeUi();
    // Rebuilding replaces the key buttons, so it is done only when one of the two inputs differs
    // from the last draw. A touch device gets an empty strip.
    if (hotkeysChanged(mobile, state.authed)) setChildren(hotkeys, mobile ? [] : renderHotkeys(state.authed));
  };
}

/**
 * Finds the header that was built for a layout, so that repeated calls update it, and lets it go
 * together with that layout.
 */
const headers = new WeakMap<AppLayout, ReturnType<typeof createHeader>>();

/** Brings the header in line with the state. Its controls only name an action; others listen for the clicks. */
export function renderHeader(layout: AppLayout, state: DrawnState): void {
  const draw = headers.get(layout) ?? createHeader(layout);
  headers.set(layout, draw);
  draw(state);
}
