/*
 * Runs the skins feature against a test store, a stubbed `fetch` and the simulated page's own
 * storage and head. What a test asserts is spread over these places: the chosen skin and status in
 * the store, the sheet in the link elements, the remembered choice in storage.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { testStore } from "../../testing/app-store";
import { BUILT_IN_SKINS, loadStoredSkin } from "./skin";
import { createSkinsFeature } from "./skins-feature";
import { resolveInitialTheme } from "./theme";

const sheets = () => [...document.querySelectorAll("link")].map((link) => link.getAttribute("href"));

// Keeps the simulated page from fetching the sheets.
beforeEach(() => {
  Object.assign(Reflect.get(window, "happyDOM").settings, {
    disableCSSFileLoading: true,
    handleDisabledFileLoadingAsSuccess: true,
  });
});

/**
 * The store starts with a skin that neither the built-in nor the shipped list knows, so a test can
 * tell whether loading the list replaced it.
 */
function setUp(listResponse = new Response()) {
  vi.useFakeTimers();
  vi.stubGlobal("fetch", async () => listResponse);
  const store = testStore({ skin: "retired" });
  return { store, ...createSkinsFeature({ store }) };
}

test("the shipped list is sorted behind the default skin, which replaces a skin that is gone", async () => {
  // `B` is lowercased and takes its title from `name`. The entry without an id falls back to the
  // default id and vanishes behind the default skin's own entry.
  const skins = [{ id: "a", title: "Zinc" }, { id: "B", name: "Amber" }, { title: "Nameless" }];
  const { store, initSkins } = setUp(Response.json({ skins }));
  await initSkins();
  expect(store.get().skins.map(({ title }) => title)).toEqual(["Tolvira Modern", "Amber", "Zinc"]);
  expect([store.get().skin, sheets()]).toEqual(["tolvira-modern", ["./skins/tolvira-modern.css"]]);
});

test.each([
  ["missing", new Response("{}", { status: 404 })],
  ["broken", new Response("<html>")],
])("a %s list changes nothing", async (_, response) => {
  const { store, initSkins } = setUp(response);
  await initSkins();
  expect(store.get()).toMatchObject({ skin: "retired", skins: BUILT_IN_SKINS });
});

test("a chosen skin swaps the one sheet and is there at the next start, like the theme", () => {
  const { store, setSkin, setTheme } = setUp();
  // Dots and slashes do not fit the id pattern, so the default skin is chosen instead of a path.
  setSkin("../elsewhere");
  expect(store.get().status).toBe("Скин: Tolvira Modern");
  setSkin(" Velmora-Exact ");
  expect([loadStoredSkin(), sheets()]).toEqual(["velmora-exact", ["./skins/velmora-exact.css"]]);
  expect(["velmora-exact", "other"].map(resolveInitialTheme)).toEqual(["light", "dark"]);
  // Capitals are not recognized here: the theme becomes dark, and once stored it outweighs the
  // light one that this skin would start with.
  setTheme("LIGHT");
  expect([store.get().status, resolveInitialTheme("velmora-exact")]).toEqual(["Тема: тёмная", "dark"]);
});
