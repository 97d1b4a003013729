/*
 * Assembles the whole sign-in page and keeps it up to date with the app state. The frame is built
 * once, and each update places the hero, pills, heading, tabs, notice and form into it. Parts that
 * depend on a few inputs are remembered by those inputs, so an update that does not concern them
 * puts the same elements back. The connection is passed to the form by a separate call, because
 * rebuilding the form would lose what the user typed. The caller attaches the root and then feeds
 * it states.
 */
import { buildElement } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { focusElement } from "../../core/dom/focus";
import { setAttribute, setChildren, setText } from "../../core/dom/reconcile";
import type { AppState, AuthMode, ConnectionState } from "../../core/model/app-state";
import { asText } from "../../core/readers";
import { createChangeDetector, memoizeLast } from "../../core/same-inputs";
import { BRAND_NAME, renderMark } from "../frame/brand";
import { type AuthCallbacks, renderAuthBody } from "./auth-body";
import { type AuthPageCopy, getAuthConnLabel, getAuthModeLabel, getAuthNotice, getAuthPageCopy } from "./auth-copy";
import { renderLabelled } from "./auth-fields";

/**
 * The const assertion keeps the modes as the literals "register" and "login", which the mode
 * callback requires; plain strings would not compile.
 */
const TABS = [
  ["register", "Создать"],
  ["login", "Вход"],
] as const;

function renderAuthPill(classes: string, text: string): HTMLElement {
  return buildElement("div", { class: `auth-pill chip ${classes}` }, [text]);
}

/**
 * Called for both the hero and the top bar. Each needs elements of its own, because a node can
 * stand in only one place in the document.
 */
function renderBrand(): HTMLElement {
  return buildElement("div", { class: "auth-brand" }, [
    buildElement("span", { "aria-hidden": true }, [renderMark()]),
    BRAND_NAME,
  ]);
}

function renderHero(copy: AuthPageCopy): HTMLElement {
  return buildElement("section", { class: "auth-entry-hero honeycomb", "aria-label": BRAND_NAME }, [
    renderBrand(),
    buildElement("div", { class: "auth-hero-message" }, [
      buildElement("div", { class: "auth-hero-kicker" }, [copy.eyebrow]),
      buildElement("div", { class: "auth-hero-title" }, [copy.heroTitle]),
      buildElement("p", { class: "auth-hero-copy" }, [copy.heroCopy]),
    ]),
  ]);
}

function renderTopBar(onClose: () => void): HTMLElement {
  const close = buildButton("btn btn-icon auth-close", "×", onClose, { title: "Закрыть", "aria-label": "Закрыть" });
  return buildElement("div", { class: "auth-top-bar" }, [renderBrand(), close]);
}

function renderPills(copy: AuthPageCopy, conn: ConnectionState, modeLabel: string): HTMLElement {
  return buildElement("div", { class: "auth-pills" }, [
    renderAuthPill("auth-status-chip", copy.eyebrow),
    renderAuthPill(`auth-conn-chip auth-conn-chip-${conn}`, getAuthConnLabel(conn)),
    renderAuthPill("auth-mode-chip", modeLabel),
  ]);
}

function renderHeading(copy: AuthPageCopy): HTMLElement {
  return buildElement("div", {}, [
    buildElement("h1", { class: "auth-subtitle" }, [copy.title]),
    buildElement("p", { class: "auth-note" }, [copy.subtitle]),
  ]);
}

/**
 * Builds the buttons once and returns a function that marks the current one. The root it gives
 * back is the same each time, so a button keeps the focus after it is pressed.
 */
function createTabs(callbacks: AuthCallbacks) {
  const tabs = TABS.map(([mode, text]) => ({
    mode,
    button: buildButton("btn auth-tab", text, () => callbacks.onModeChange(mode)),
  }));
  const root = buildElement(
    "div",
    { class: "segmented" },
    tabs.map(({ button }) => button),
  );

  return (current: AuthMode) => {
    for (const { mode, button } of tabs) {
      button.classList.toggle("btn-active", mode === current);
      setAttribute(button, "aria-pressed", String(mode === current));
    }
    return root;
  };
}

/**
 * Like the tabs, this builds its elements once and returns an updater that hands back the same
 * root.
 */
function createAppearance(callbacks: AuthCallbacks) {
  const select = buildElement("select", { class: "modal-input", id: "auth-skin" });
  select.addEventListener("change", () => callbacks.onSkinChange(select.value));
  const root = renderLabelled("Оформление", select.id, select, "auth-appearance");
  root.append(buildElement("div", { class: "modal-help" }, ["Можно поменять и после входа."]));
  const changed = createChangeDetector();

  return ({ skins, skin }: AppState) => {
    // Leaves the select alone unless the skins or the chosen skin changed, so that an unrelated
    // update does not replace the options under an open list.
    if (changed(skins, skin)) {
      select.replaceChildren(...skins.map(({ id, title }) => buildElement("option", { value: id }, [title])));
      // Has to follow the new options, because a select ignores a value for which it has no option
      // yet.
      select.value = skin;
    }
    return root;
  };
}

/**
 * The sign-in page. Its form is built anew only for another mode or account, so typed text, the caret
 * and a password manager's offer outlive every other change.
 */
export function renderAuthPage(callbacks: AuthCallbacks) {
  /** The page of a slow return comes without a dialog. The one that is open then is the user's, beneath the page. */
  let isDialog = false;
  // Reads the flag at the time of the click, so one button made at the start follows later
  // updates.
  const topBar = renderTopBar(() => isDialog && callbacks.onClose());
  const notice = buildElement("div", { class: "auth-entry-notice notice", role: "alert" });
  // The notice above the form shows the message, so this line has nothing to add.
  const warning = buildElement("div", { class: "modal-warn" });
  const panel = buildElement("section", { class: "auth-entry-panel" });
  const layout = buildElement("div");
  const root = buildElement("div", { id: "auth-pages" }, [
    buildElement("div", { class: "scrollable auth-entry-scroll" }, [layout]),
  ]);

  // Each of these remembers just its last result. That works because the texts for a variant are
  // one shared object, equal by identity from update to update.
  const hero = memoizeLast(renderHero);
  const pills = memoizeLast(renderPills);
  const heading = memoizeLast(renderHeading);
  const tabs = createTabs(callbacks);
  const appearance = createAppearance(callbacks);
  // The connection is deliberately not among the inputs. If it drops, the same form stays and only
  // its button is disabled; if the mode or the remembered ID changes, a new form is built.
  const bodyFor = memoizeLast((mode: AuthMode, rememberedId: string, copy: AuthPageCopy) =>
    renderAuthBody({ mode, rememberedId, copy, callbacks }),
  );

  // Picks the first empty input. With a remembered ID the login field is already filled, so the
  // password gets the focus. In the automatic mode there are no inputs and so nothing to pick.
  function focus(): void {
    focusElement([...panel.querySelectorAll("input")].find((input) => !input.value));
  }

  function update(state: AppState): void {
    const { authMode: mode, conn, modal } = state;
    const rememberedId = state.authRememberedId ?? "";
    // An empty remembered ID counts as none, so it gives the ordinary sign-in with an ID field in
    // view.
    const quick = mode === "login" && rememberedId !== "";
    const connected = conn === "connected";
    const copy = getAuthPageCopy(mode, quick);
    const dialog = modal?.kind === "auth" ? modal : null;
    const message = asText(dialog?.message);
    const noticeText = getAuthNotice(message, state.status.trim(), connected, mode);
    const body = bodyFor(mode, rememberedId, copy);
    // Has to be asked before the panel gets its children, because afterwards the form is in the
    // panel either way.
    const bodyIsNew = body.root.parentNode !== panel;

    // Set on each update, so the close button stops working as soon as the sign-in dialog is no
    // longer the open one.
    isDialog = dialog !== null;
    body.setConnected(connected);
    setText(notice, noticeText);
    // Only a message from the dialog is styled as an error; a status shown in the same place is
    // plain information.
    notice.classList.toggle("is-error", message !== "");
    setAttribute(root, "class", `auth-entry-page auth-entry-${mode}`);
    setAttribute(
      layout,
      "class",
      `container modal-auth auth-entry-layout ${mode === "register" ? "page-signUp" : "page-sign"}`,
    );
    setChildren(layout, [hero(copy), panel]);
    // The order here is the order on the page, and false entries leave no element. The automatic
    // mode has no tabs and no choice of appearance, and the quick sign-in drops the appearance as
    // well.
    setChildren(panel, [
      topBar,
      pills(copy, conn, getAuthModeLabel(mode, quick)),
      heading(copy),
      mode !== "auto" && tabs(mode),
      noticeText !== "" && notice,
      body.root,
      mode !== "auto" && !quick && appearance(state),
      warning,
    ]);
    // The control that led here may have gone with the old form, and the focus with it.
    if (bodyIsNew && root.isConnected && !root.contains(document.activeElement)) queueMicrotask(focus);
  }

  return { root, update, focus };
}
