/*
 * Checks the context menu from two sides. Three tests open it as a dialog and look at the keys,
 * the reported ids and when the element is replaced; the table test hands a bare element with
 * made-up measurements to `fitContextMenu` and compares the styles it sets. The dialog tests share
 * one payload, of which the last of them makes changed copies.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { ContextMenuPayload } from "../../../core/model/dialogs/context-menu";
import { find, openDialog, press, shownTexts } from "../../../testing/dialog-screen";
import { fitContextMenu } from "./menu-placement";

/**
 * The disabled item and the separator stand between the two enabled ones, so a key that failed to
 * pass over them would show up.
 */
const payload: ContextMenuPayload = {
  target: { kind: "message", id: "0" },
  title: "Меню",
  x: 10,
  y: 10,
  items: [
    { id: "folder_toggle:папка 1", label: "Первый" },
    { id: "profile", label: "Выключен", disabled: true },
    { id: "sep-1", label: "", separator: true },
    { id: "copy_id", label: "Последний" },
  ],
  reactionBar: { emojis: ["👍", "🔥"], active: "🔥" },
};

afterEach(() => {
  vi.unstubAllGlobals();
});

test("the keys walk the enabled items in a ring, starting from the first", async () => {
  await openDialog({ kind: "context_menu", payload });
  // The first ArrowUp comes from outside the items and leads to the first; the second wraps round
  // to the last, and ArrowDown wraps back.
  const visited = ["ArrowUp", "ArrowUp", "ArrowDown", "ArrowDown", "Home", "End"].map((key) => {
    press(key);
    return document.activeElement?.textContent;
  });
  expect(visited).toEqual(["Первый", "Последний", "Первый", "Последний", "Первый", "Последний"]);
  expect(press("Escape").reachedWindow).toBe(false);
});

test("items and reactions report their ids as given", async () => {
  const { actions, host } = await openDialog({ kind: "context_menu", payload });
  for (const button of host.querySelectorAll("button")) button.click();
  const reported = actions.onContextMenuAction.mock.calls.flat();
  expect(reported).toEqual(["react:👍", "react:🔥", "react_picker", "folder_toggle:папка 1", "copy_id"]);
  // The attribute loses the Cyrillic letters and the space, while the callback above received the
  // id whole.
  expect(find(".ctx-item").dataset.itemId).toBe("folder_toggle:1");
  expect(find(".ctx-react").title).toBe("Заменить реакцию на 👍");
  // The payload's title is the generic one, which isn't drawn.
  expect(shownTexts(".ctx-title")).toEqual([]);
});

test("the menu keeps its element until what it offers changes", async () => {
  const { store } = await openDialog({ kind: "context_menu", payload });
  const menu = find(".ctx-menu");
  const withItems = (change: object) => ({ ...payload, items: payload.items.map((item) => ({ ...item, ...change })) });
  // A sub-label isn't part of the menu's signature, so the element stays; `disabled` is part of
  // it, so the next change replaces the element.
  store.set({ modal: { kind: "context_menu", payload: withItems({ subLabel: "ещё" }) } });
  expect(menu.isConnected).toBe(true);
  store.set({ modal: { kind: "context_menu", payload: withItems({ disabled: true }) } });
  expect(menu.isConnected).toBe(false);
});

// A composer at 0 doesn't count: the bound is 900 − 8 = 892, the list gets 892 − 8 − 24 = 860, and
// the top is 880 − 200 − 1 = 679. A composer at 300 gives a bound of 292 and a top of 292 − 200 =
// 92. With the pointer at 150 there is no room above it, as 150 − 201 is negative, so the menu is
// shifted up to 92.
test.each([
  ["at the pointer", 0, 880, { maxHeight: "630px", left: "192px", top: "679px" }, "860px"],
  ["above the composer", 300, 880, { maxHeight: "284px", left: "192px", top: "92px" }, "260px"],
  ["above the composer also where it covers the pointer", 300, 150, { top: "92px" }, "260px"],
])("a popover that doesn't fit below the pointer ends %s", (_, composerTop, pointerY, style, listLimit) => {
  vi.stubGlobal("innerWidth", 400).stubGlobal("innerHeight", 900);
  const composer = Object.assign(document.createElement("div"), { className: "input-wrap" });
  composer.getBoundingClientRect = () => new DOMRect(0, composerTop, 400, 60);
  document.body.replaceChildren(composer);
  const menu = document.createElement("div");
  for (const [name, value] of Object.entries({
    offsetLeft: 380,
    offsetTop: pointerY,
    offsetWidth: 200,
    offsetHeight: 200,
  })) {
    // These are read-only getters on the prototype, so plain assignment wouldn't change them; own
    // properties hide them.
    Object.defineProperty(menu, name, { value });
  }

  fitContextMenu(menu);

  const { maxHeight, left, top } = menu.style;
  expect({ maxHeight, left, top }).toMatchObject(style);
  expect(menu.style.getPropertyValue("--ctx-list-max-h")).toBe(listLimit);
});
