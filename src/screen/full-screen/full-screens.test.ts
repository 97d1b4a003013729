/*
 * Puts the sign-in, welcome, sign-out and update screens on the document body and plays a user at
 * them. The show helper joins store, screens and focus keeper into a small app: a change of the
 * store picks a screen, draws it and settles the focus. The tests then change the store, click or
 * press keys, and look at the texts, the fields, the focus and the callbacks called.
 */
import { describe, expect, test, vi } from "vitest";
import { setChildren } from "../../core/dom/reconcile";
import type { AppState } from "../../core/model/app-state";
import { testStore } from "../../testing/app-store";
import { createFocusKeeper } from "../focus-keeper";
import { getFullScreenKind } from "../overlay-surface";
import { createFullScreens } from "./full-screens";

const REMEMBERED = "123-456-789";

/**
 * The defaults are a live connection, no status and no dialog, and the given state may replace
 * each of them. The callbacks are mocks, so the store changes only when a test changes it.
 */
function show(state: Partial<AppState>) {
  const store = testStore({ conn: "connected", status: "", modal: null, ...state });
  const actions = {
    onAuthLogin: vi.fn(),
    onAuthRegister: vi.fn(),
    onAuthTouchId: vi.fn(),
    onAuthModeChange: vi.fn(),
    onAuthUseDifferentAccount: vi.fn(),
    onAuthOpen: vi.fn(),
    onSkinChange: vi.fn(),
    onCloseModal: vi.fn(),
    onDismissUpdate: vi.fn(),
    onReloadUpdate: vi.fn(),
  };
  const screens = createFullScreens(actions);
  const app = { root: document.body };
  const focusKeeper = createFocusKeeper(app);
  function draw(): void {
    const screen = screens.render(getFullScreenKind(store.get()), store.get());
    setChildren(document.body, [screen?.root]);
    // With no screen to show, the body has been emptied and the focus keeper gets the app itself
    // as its surface.
    focusKeeper.settle(screen ?? app);
  }
  store.subscribe(draw);
  draw();
  return { store, actions };
}

const find = (selector: string) => document.querySelector<HTMLElement>(selector);
const text = (selector: string) => find(selector)?.textContent;
const field = (id: string) => document.getElementById(id) as HTMLInputElement;
/**
 * The event bubbles, so a key pressed on a button reaches a listener on the screen around it.
 */
const press = (selector: string, key: string) =>
  find(selector)?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));

describe("the sign-in page", () => {
  test.each<[string, Partial<AppState>, string[], string]>([
    ["Новый аккаунт", { authMode: "register" }, ["auth-pw1", "auth-pw2", "auth-skin"], "auth-pw1"],
    ["Вход", { authMode: "login" }, ["auth-id", "auth-pw", "auth-skin"], "auth-id"],
    ["Быстрый вход", { authMode: "login", authRememberedId: REMEMBERED }, ["auth-id", "auth-pw"], "auth-pw"],
    ["Автовход", { authMode: "auto" }, [], ""],
  ])("«%s» has its fields and focuses the first empty one", async (label, state, fields, focused) => {
    show(state);
    // Lets work that is queued as a microtask finish before the active element is read.
    await Promise.resolve();
    expect(text(".auth-mode-chip")).toBe(label);
    expect([...document.querySelectorAll("input, select")].map(({ id }) => id)).toEqual(fields);
    expect(document.activeElement?.id).toBe(focused);
  });

  test("a refusal and a lost connection leave the form as the user had it", () => {
    const { store, actions } = show({ authMode: "login" });
    const password = field("auth-pw");
    password.value = "secret";
    // Reveals the password, which turns its input to type text; that must outlast the refusal just
    // as the value does.
    find(".field-action-eye")?.click();
    find(".auth-primary-cta")?.click();
    expect(actions.onAuthLogin).toHaveBeenCalledOnce();

    store.set({ conn: "connecting", modal: { kind: "auth", message: "Неверный пароль" } });
    expect(text(".auth-entry-notice")).toBe("Неверный пароль");
    // The selector asks for a disabled button, so this checks both its wording and that it cannot
    // be pressed.
    expect(text(".auth-primary-cta[disabled]")).toBe("Ждём соединение");
    expect(document.activeElement).toBe(password);
    expect([password.value, password.type]).toEqual(["secret", "text"]);

    find(".auth-close")?.click();
    expect(actions.onCloseModal).toHaveBeenCalledOnce();
  });

  test("nothing typed outlives a change of account or a sign-in", () => {
    const { store } = show({ authMode: "login", authRememberedId: REMEMBERED });
    expect(field("auth-id").value).toBe(REMEMBERED);
    field("auth-pw").value = "secret";
    store.set({ authRememberedId: null });
    expect([field("auth-id").value, field("auth-pw").value]).toEqual(["", ""]);

    field("auth-pw").value = "secret";
    // Signing in takes the screen away, and with it the view that held the input; signing out
    // again builds a new view with an empty field.
    store.set({ authed: true });
    store.set({ authed: false });
    expect(field("auth-pw").value).toBe("");
  });

  // The flag says whether the status appears as a notice. The same words about connecting appear
  // in auto mode but not in login mode, and the request for a password appears once the connection
  // is gone.
  test.each<[Partial<AppState>, boolean]>([
    [{ authMode: "login", status: "Подключаем устройство к серверу…" }, false],
    [{ authMode: "auto", status: "Подключаем устройство к серверу…" }, true],
    [{ status: "Соединение установлено. Введите пароль." }, false],
    [{ status: "Соединение установлено. Введите пароль.", conn: "disconnected" }, true],
    [{ status: "Вход выполнен" }, false],
  ])("%o is a notice: %s", (state, shown) => {
    show(state);
    // Here undefined means that there is no notice element at all, not one without text.
    expect(text(".auth-entry-notice")).toBe(shown ? state.status : undefined);
  });

  test("Touch ID is offered only for a remembered account", () => {
    vi.stubGlobal("tolviraDesktop", { features: { touchId: true }, unlockSession() {} });
    const { store, actions } = show({ authMode: "auto", authRememberedId: REMEMBERED });
    find(".auth-touchid-btn")?.click();
    expect(actions.onAuthTouchId).toHaveBeenCalledOnce();
    store.set({ authRememberedId: null });
    expect(find(".auth-touchid-btn")).toBeNull();
  });
});

test("the welcome screen follows the connection", () => {
  const { store } = show({
    modal: { kind: "welcome" },
    conn: "connecting",
    authMode: "auto",
    authRememberedId: REMEMBERED,
  });
  // Reads three texts at once; undefined in the last place means that no step is done yet.
  const shown = () => [".screen-chip", ".screen-note-value", ".screen-step.is-done"].map(text);
  expect(shown()).toEqual(["Подключаемся", REMEMBERED, undefined]);
  store.set({ conn: "connected" });
  expect(shown()).toEqual(["Сессия найдена", REMEMBERED, "Связь"]);
});

// The first status matches the pattern for connection news and gives way to a general sentence;
// the second passes through unchanged.
test.each([
  ["Нет соединения: code=1006", /^Сессия завершена на этом устройстве/],
  ["Вы вышли из аккаунта.", /^Вы вышли из аккаунта\.$/],
])("the sign-out screen words «%s» for people, and closes on Escape", (status, subtitle) => {
  const { actions } = show({ modal: { kind: "logout" }, status });
  expect(text(".screen-sub")).toMatch(subtitle);
  press(".btn", "Escape");
  expect(actions.onCloseModal).toHaveBeenCalledOnce();
});

describe("the update prompt", () => {
  const announced = {
    modal: { kind: "update" as const },
    clientVersion: "0.1.799-0123456789ab",
    updateLatest: "0.2.0",
  };

  test("keeps its keys to itself, and Enter on «Позже» does not update", () => {
    const { actions } = show(announced);
    const heard = vi.fn();
    document.body.addEventListener("keydown", heard);
    // A dispatched keydown does not click the button, as a real Enter would, so the one dismissal
    // counted below comes from Escape.
    press(".btn:last-child", "Enter");
    expect(actions.onReloadUpdate).not.toHaveBeenCalled();
    press(".modal", "Enter");
    press(".modal", "Escape");
    // One update, one dismissal and no key heard on the body, which shows that the prompt stops
    // these keys from travelling up.
    expect([actions.onReloadUpdate, actions.onDismissUpdate, heard].map(({ mock }) => mock.calls.length)).toEqual([
      1, 1, 0,
    ]);
  });

  // The web line drops the build suffix, so 0.1.799-0123456789ab reads 0.1.799. The android
  // pattern accepts whatever installed version is reported and fixes just the new one.
  test.each([
    ["web", /^web 0\.1\.799 → 0\.2\.0$/, "Обновить"],
    ["android", /^Установлена версия [\d.]+\. Доступна версия 0\.2\.0\.$/, "Обновить приложение"],
  ])("names the versions on %s", (platform, line, button) => {
    vi.stubGlobal("tolviraRuntime", { getPlatform: () => platform });
    show(announced);
    expect(text(".modal-line")).toMatch(line);
    expect(text(".btn-primary")).toBe(button);
  });
});
