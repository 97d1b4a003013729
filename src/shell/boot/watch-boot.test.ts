import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import { watchBoot } from "./watch-boot";

const FAILED = /^Не удалось запустить/;
const LOOP_KEY = "tolvira_boot_loop_v1";

let cacheNames: Set<string>;
let page = new AbortController();
const reload = vi.fn();
const status = () => document.getElementById("boot-status")?.textContent;
const timeOut = () => vi.advanceTimersByTimeAsync(7000);

/** A fresh page load in the same tab: storage stays, listeners and timers go. */
function loadPage() {
  page.abort();
  page = new AbortController();
  vi.clearAllTimers();
  const root = buildElement("div", { id: "app" }, [buildElement("div", { id: "boot-status" }, ["Загрузка…"])]);
  document.body.replaceChildren(root);

  const listen = vi.spyOn(window, "addEventListener");
  watchBoot();
  for (const [type, listener, options] of listen.mock.calls) {
    page.signal.addEventListener("abort", () => window.removeEventListener(type, listener, options));
  }
  listen.mockRestore();
  return root;
}

async function failScript() {
  // A script that comes as text is not run.
  document.body.insertAdjacentHTML("beforeend", '<script type="module" src="./app.js"></script>');
  document.body.lastElementChild?.dispatchEvent(new Event("error"));
  await vi.advanceTimersByTimeAsync(0);
}

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  sessionStorage.clear();
  cacheNames = new Set(["tolvira-web-cache-runtime", "tolvira_file_blob_cache_v1"]);
  vi.stubGlobal("caches", {
    keys: async () => [...cacheNames],
    delete: async (name: string) => cacheNames.delete(name),
  });
  vi.spyOn(location, "reload").mockImplementation(reload.mockClear());
});

afterEach(() => void vi.useRealTimers());

test("an ordinary start counts as done once the frame exists", async () => {
  localStorage.setItem(LOOP_KEY, JSON.stringify({ count: 2, ts: Date.now() }));
  loadPage().append(buildElement("div", { class: "app" }));
  await timeOut();
  expect(reload).not.toHaveBeenCalled();
  expect(localStorage.getItem(LOOP_KEY)).toBeNull();
});

test("an update that never boots is reloaded, then recovered, then reported", async () => {
  sessionStorage.setItem("tolvira_updating", "1");
  loadPage().append(buildElement("div", { class: "app" }));
  expect(status()).toBe("Обновление…");
  await timeOut();
  expect([reload.mock.calls.length, cacheNames.size]).toEqual([1, 2]);

  loadPage();
  await timeOut();
  expect([reload.mock.calls.length, [...cacheNames]]).toEqual([2, ["tolvira_file_blob_cache_v1"]]);

  loadPage();
  await timeOut();
  expect(reload).toHaveBeenCalledTimes(2);
  expect(status()).toMatch(FAILED);
});

test("the boot event ends the watch after an update", async () => {
  sessionStorage.setItem("tolvira_updating", "1");
  loadPage();
  window.dispatchEvent(new Event("tolvira:booted"));
  await timeOut();
  expect(reload).not.toHaveBeenCalled();
  expect(sessionStorage.length).toBe(0);
});

test("a slow network is waited for, and the app still gets its time once it has arrived", async () => {
  loadPage().append(buildElement("link", { rel: "modulepreload", href: "./app.js" }));
  await vi.advanceTimersByTimeAsync(60_000);
  expect([reload.mock.calls.length, status()]).toEqual([0, "Загрузка…"]);

  const arrival = { startTime: 0, duration: performance.now() } as PerformanceEntry;
  vi.spyOn(performance, "getEntriesByName").mockReturnValue([arrival]);
  await vi.advanceTimersByTimeAsync(6900);
  expect(reload).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(200);
  expect(reload).toHaveBeenCalledOnce();
});

test.each([
  [90_000, 0, /^Слишком много перезапусков/],
  [180_000, 1, /^Восстановление/],
])("a failed script, %i ms after the third reload, reloads %i times", async (ageMs, reloads, text) => {
  localStorage.setItem(LOOP_KEY, JSON.stringify({ count: 3, ts: Date.now() - ageMs }));
  loadPage();
  await failScript();
  expect(reload).toHaveBeenCalledTimes(reloads);
  expect(status()).toMatch(text);
});

test.each([
  ["offline", () => vi.spyOn(navigator, "onLine", "get").mockReturnValue(false)],
  ["without storage", () => vi.stubGlobal("sessionStorage", undefined)],
])("%s, nothing is removed and nothing reloads", async (_, arrange) => {
  arrange();
  loadPage();
  await failScript();
  await timeOut();
  expect([reload.mock.calls.length, cacheNames.size]).toEqual([0, 2]);
  expect(status()).toMatch(FAILED);
});

test.each([
  [true, 1],
  [false, 0],
])("a forced recovery is used up at once (online: %s)", async (online, reloads) => {
  vi.spyOn(navigator, "onLine", "get").mockReturnValue(online);
  sessionStorage.setItem("tolvira_force_recover", "1");
  loadPage();
  await vi.advanceTimersByTimeAsync(0);
  expect(reload).toHaveBeenCalledTimes(reloads);
  expect(sessionStorage.getItem("tolvira_force_recover")).toBeNull();
});
