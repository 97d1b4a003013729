/*
 * Drives the installed gestures through dispatched DOM events and looks at which menus they ask
 * for. A shared helper builds a small chat whose elements and stored messages match, and returns
 * the mocks that record the calls. The cases cover a list that changes during a hold, the text
 * handed to the menu, and elements that merely look like messages.
 */
import { afterEach, expect, test, vi } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import type { ChatMessage } from "../../core/model/message";
import { signedInStore } from "../../testing/app-store";
import { incoming, PEER_KEY } from "../../testing/messages";
import { createChatSelectionFeature } from "../selection/chat-selection";
import { createChatClickGuard } from "./click-guard";
import { installMessageGestures } from "./message-gestures";

afterEach(() => {
  vi.useRealTimers();
});

/**
 * The data-msg-idx values are places in the stored array, so 0 stands for message 5 and 1 for
 * message 6. The search result repeats index 0 but sits outside .chat-lines.
 */
function chatOfTwo(firstText = "first") {
  const store = signedInStore({ conversations: { [PEER_KEY]: [incoming(5), incoming(6)] } });
  const first = buildElement("div", { class: "msg", "data-msg-idx": 0 }, [firstText]);
  const second = buildElement("div", { class: "msg", "data-msg-idx": 1 }, ["second"]);
  const searchResult = buildElement("div", { "data-msg-idx": 0 }, ["found"]);
  const chat = buildElement("div", {}, [searchResult, buildElement("div", { class: "chat-lines" }, [first, second])]);
  const menu = { openContextMenu: vi.fn(), setMsgContextSelection: vi.fn() };
  document.body.replaceChildren(chat);
  installMessageGestures({
    ...menu,
    store,
    layout: { chat, chatHost: chat },
    coarsePointerMq: { matches: false },
    clickGuard: createChatClickGuard(chat),
    selection: createChatSelectionFeature({ store }),
    scheduleFocusComposer: vi.fn(),
  });
  const menuTargets = () => menu.openContextMenu.mock.calls.map(([{ id }]) => id);
  return { ...menu, store, first, second, searchResult, menuTargets };
}

// Message 5 is pressed at index 0. With 3 and 4 loaded in front of it the menu must name index 2;
// once it is deleted nothing may open, although message 6 now stands at index 0.
test.each<[string, ChatMessage[], string[]]>([
  ["an older page has moved it", [3, 4, 5, 6].map((id) => incoming(id)), ["2"]],
  ["it has been deleted", [incoming(6)], []],
])("a long press stays with its message when %s meanwhile", (_, lines, opened) => {
  vi.useFakeTimers();
  const { store, first, menuTargets } = chatOfTwo();
  document.elementFromPoint = () => first;
  first.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true, pointerType: "touch" }));
  // The list is swapped one millisecond before the hold completes at 520 ms, so the press sees the
  // old list and the menu the new one.
  vi.advanceTimersByTime(519);
  store.set({ conversations: { [PEER_KEY]: lines } });
  vi.advanceTimersByTime(1);
  expect(menuTargets()).toEqual(opened);
});

test("a right click hands the menu the highlighted text, cut, unless it reaches into another message", () => {
  const { first, second, menuTargets, setMsgContextSelection } = chatOfTwo("я".repeat(2500));
  // The first highlight stays within one line and is cut from 2500 characters to 2000 plus an
  // ellipsis. The second ends in the other line, so null clears the stored text, yet the menu
  // still opens.
  for (const end of [first, second]) {
    document.getSelection()?.setBaseAndExtent(first, 0, end, 1);
    first.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, button: 2 }));
  }
  expect(setMsgContextSelection.mock.calls).toEqual([
    [{ key: PEER_KEY, idx: 0, text: `${"я".repeat(2000)}…` }],
    [null],
  ]);
  expect(menuTargets()).toEqual(["0", "0"]);
});

test("a row of the search results is not taken for the message that it names", () => {
  const { searchResult, menuTargets } = chatOfTwo();
  searchResult.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, button: 2 }));
  expect(menuTargets()).toEqual([]);
});
