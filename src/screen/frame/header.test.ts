/*
 * Draws the header and the footer from made-up states into a detached element and checks the
 * resulting texts, actions and classes. Each test mounts a layout of its own, while repeated draws
 * within a test go to the same layout. That makes it possible to check what a change of state
 * keeps, fades or removes.
 */
import { expect, test, vi } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import { createAppLayout } from "../../core/layout/app-layout";
import type { AppState } from "../../core/model/app-state";
import { withoutInterruption } from "../../core/model/state/account/online";
import { OUTAGE, signedInState } from "../../testing/app-store";
import { renderFooterNav } from "./footer-nav";
import { renderHeader } from "./header";

function mount() {
  const root = buildElement("div");
  const layout = createAppLayout(root, { iosStandalone: false });
  const all = (selector: string) => [...root.querySelectorAll<HTMLElement>(selector)];

  // Each draw starts from the signed-in defaults, so an override of an earlier draw is gone unless
  // it is passed again.
  function draw(overrides: Partial<AppState>) {
    const state = withoutInterruption(signedInState(overrides));
    renderHeader(layout, state);
    renderFooterNav(layout.footer, state);
  }

  return { layout, draw, all, texts: (selector: string) => all(selector).map((element) => element.textContent) };
}

const CALLS = ["call-start-audio", "call-start-video"];

// Each row gives the title, the overrides and the data-action values in document order, the
// navigation button first.
test.each<[string, Partial<AppState>, string[]]>([
  ["Чат", { selected: null }, ["sidebar-toggle"]],
  ["Чат с: 42", { selected: { kind: "dm", id: "42" } }, ["chat-back", ...CALLS, "chat-topbar-menu"]],
  ["Доска: b-1", { selected: { kind: "board", id: "b-1" } }, ["chat-back", "chat-topbar-menu"]],
  ["Чат", { modal: { kind: "update" } }, ["sidebar-toggle"]],
  ["Чат: —", { page: "group" }, ["nav-back"]],
  ["Контакт: 42", { page: "user", userViewId: "42" }, ["nav-back"]],
  ["Сессии", { page: "sessions" }, ["nav-back"]],
  ["Чат", { selected: null, authed: false, selfId: null, authMode: "login" }, ["sidebar-toggle", "auth-open"]],
])("the header reads «%s» with the controls that fit (%#)", (title, state, actions) => {
  const { draw, all, texts } = mount();
  // A plain state comes first, so the row is checked as an update of existing elements and not
  // merely as a first draw.
  draw({});
  draw(state);
  expect(texts(".hdr-title")).toEqual([title]);
  expect(all(".hdr [data-action]").map(({ dataset }) => dataset.action)).toEqual(actions);
});

test.each([
  ["closed in an outage", OUTAGE, []],
  ["left open at a return", { ...OUTAGE, isOutage: false }, CALLS],
])("the call buttons are %s", (_, state, open) => {
  // Has to precede the first draw: the header reads the meeting address once, when it is created,
  // and without one the call buttons stay disabled.
  vi.stubEnv("MEET_URL", "https://meet.test");
  const { draw, all } = mount();
  draw(state);
  expect(all("[data-action^=call-start]:not(:disabled)").map(({ dataset }) => dataset.action)).toEqual(open);
});

test.each([
  ["Файл предложен: Отчёт за год.pdf", true],
  ["Сообщение будет отправлено, когда контакт в сети", true],
  ["Доступно обновление веб-клиента (применится автоматически)", true],
  ["Не удалось изменить сообщение: too_late", false],
  ["Ошибка файла: файл уже удалён с сервера", false],
  ["Сообщение не отправлено: Вам запрещено писать в чате", false],
  ["На доске писать может только владелец", false],
  ["Сначала завершите редактирование", false],
])("«%s» may be cut short: %j, and never as a toast", (status, routine) => {
  const { draw, all } = mount();
  const isCut = () => all(".hdr-status-routine").length > 0;
  draw({ status });
  expect(isCut()).toBe(routine);
  // The toast repeats the status, which gives the news a toast kind; that alone takes the routine
  // class away.
  draw({ status, toast: { message: status, kind: "info", actions: [] } });
  expect(isCut()).toBe(false);
});

// The outage goes before other news, but it is not repeated when the status already names it, and
// an empty status adds no separator.
test.each([
  ["Нет соединения", "Нет соединения"],
  ["Скопировано", "Нет соединения · Скопировано"],
  ["", "Нет соединения"],
])("in an outage, the status «%s» is shown as «%s»", (status, shown) => {
  const { draw, texts } = mount();
  draw({ status, isOutage: true });
  expect(texts(".hdr-status")).toEqual([shown]);
});

test("routine news fades after a while, and shows again when there is more; what must be read stays", () => {
  vi.useFakeTimers();
  const { draw, all, texts } = mount();
  // True when the news showed unfaded right after the draw and had faded ten seconds later, which
  // is longer than the 6000 ms that the header waits.
  const isFaded = (overrides: Partial<AppState>) => {
    draw(overrides);
    const isNew = all(".hdr-status-faded").length === 0;
    vi.advanceTimersByTime(10_000);
    return isNew && all(".hdr-status-faded").length > 0;
  };
  const copied = "Скопировано";
  expect(isFaded({ status: "Файл готов: Отчёт.pdf" })).toBe(true);
  expect(texts(".hdr-status")).toEqual(["Файл готов: Отчёт.pdf"]);
  expect(isFaded({ status: copied })).toBe(true);
  expect(isFaded({ status: copied, toast: { message: copied, kind: "success", actions: [] } })).toBe(false);
  // The text is the same as in the draw before, but that one was a toast; the change from not
  // fading to fading starts a new wait.
  expect(isFaded({ status: copied })).toBe(true);
  expect(isFaded({ status: copied, isOutage: true })).toBe(false);
  expect(isFaded({ status: "Не удалось изменить сообщение" })).toBe(false);
  vi.useRealTimers();
});

test("a toast offers two actions at most, and never its dismissal", () => {
  const { draw, texts } = mount();
  // Dropping dismiss leaves a, b and c, and the limit of two then leaves a and b.
  const actions = ["dismiss", "a", "b", "c"].map((id) => ({ id, label: id }));
  draw({ toast: { message: "Удалено", kind: "info", actions } });
  expect(texts(".hdr-status-action")).toEqual(["a", "b"]);
  draw({ toast: null });
  expect(texts(".hdr-status-actions")).toEqual([]);
});

test("until a toast is answered its question stays, and no render replaces a button", () => {
  const { draw, all, texts } = mount();
  const toast = { message: "Удалено", kind: "info" as const, actions: [{ id: "undo", label: "Отмена" }] };
  draw({ toast });
  const buttons = ".hdr-action, .hdr-status-action";
  const before = all(buttons);
  // The toast is the same object as before. Its question must outrank the newer status, and its
  // button must be the very same element, not an equal one.
  draw({ toast, status: "Нет соединения", authed: false, selfId: null, authMode: "auto" });
  expect(all(buttons).filter((button) => !before.includes(button))).toEqual([]);
  expect(all(".hdr-action[disabled]").map(({ dataset }) => dataset.action)).toEqual(CALLS);
  expect(texts(".hdr-status")).toEqual(["Удалено"]);
  draw({ toast: null, status: "Нет соединения" });
  expect(texts(".hdr-status")).toEqual(["Нет соединения"]);
});

test("the key strip and the tab bar follow the state, and go on a touch device", () => {
  const { layout, draw, texts } = mount();
  draw({ page: "sessions" });
  expect(texts('.footer-tab[aria-selected="true"]')).toEqual(["Профиль"]);
  draw({ authed: false, selfId: null });
  expect(texts('[data-key="F10"]')).toEqual(["F10зайти"]);

  // The device check is what differs from the draw before, so this shows that the header asks for
  // it again on each draw.
  vi.stubGlobal("matchMedia", () => ({ matches: true }));
  draw({ authed: false, selfId: null });
  expect(texts(".hotkeys > *, .footer > *")).toEqual([]);
  expect(layout.footer.className).toContain("hidden");
});
