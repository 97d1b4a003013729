/*
 * Runs the sidebar overlay and the sidebar actions against a real layout and store, with the
 * screen width faked through `matchMedia`. `setUp` wires the overlay to mocks for scrolling the
 * chat and closing the right panel, so the tests can tell what it asked for. Fake timers drive the
 * delayed scroll to the top.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createAppLayout } from "../../../core/layout/app-layout";
import { createMediaQueries } from "../../../core/layout/media-queries";
import type { AppState } from "../../../core/model/app-state";
import { signedInStore } from "../../../testing/app-store";
import { PEER_ID, PEER_KEY } from "../../../testing/messages";
import { createSidebarActions } from "./sidebar-actions";
import { createSidebarOverlayFeature } from "./sidebar-overlay";

const PHONE = "(max-width: 600px)";
const TABLET = "(min-width: 600.02px) and (max-width: 925px)";
const LAPTOP = "(min-width: 600.02px) and (max-width: 1275px)";
const RESET_MARK = "data-sidebar-reset-scroll";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function setUp(queries: string[], state: Partial<AppState> = {}, atEnd = true) {
  // A query matches only if its exact text is listed. The event target is there for the overlay's
  // `change` listeners.
  vi.stubGlobal("matchMedia", (query: string) =>
    Object.assign(new EventTarget(), { matches: queries.includes(query) }),
  );
  const store = signedInStore(state);
  const layout = createAppLayout(document.body, { iosStandalone: false });
  // The overlay asks `isChatAtEnd` only about the chat that the host names; for another key it
  // would assume the end without asking.
  layout.chatHost.dataset.chatKey = PEER_KEY;
  const effects = { scrollChatToBottom: vi.fn(), closeRightPanel: vi.fn(), isChatAtEnd: () => atEnd };
  const overlay = createSidebarOverlayFeature({ store, layout, media: createMediaQueries(), ...effects });
  overlay.installEventListeners();
  return { store, layout, overlay, ...effects };
}

test("a phone's sidebar stays open while nothing is behind it, and a wide screen has none to open", () => {
  const phone = setUp([PHONE], { selected: null });
  phone.overlay.setMobileSidebarOpen(true);
  // With no chat selected on the main page, a close request counts as a wish to stay open.
  phone.overlay.closeMobileSidebar();
  expect(phone.overlay.isMobileSidebarOpen()).toBe(true);
  expect(phone.layout.navOverlay.classList.contains("hidden")).toBe(true);

  const wide = setUp([LAPTOP]);
  wide.overlay.setMobileSidebarOpen(true);
  expect(wide.overlay.isMobileSidebarOpen()).toBe(false);
});

test.each([
  ["the same chat, left at its end", { atEnd: true, peer: PEER_ID, suppress: false }, [[PEER_KEY]]],
  ["a chat that was scrolled up", { atEnd: false, peer: PEER_ID, suppress: false }, []],
  ["another chat", { atEnd: true, peer: "other", suppress: false }, []],
  ["a chat that places itself", { atEnd: true, peer: PEER_ID, suppress: true }, []],
])("closing the floating sidebar over %s", (_, { atEnd, peer, suppress }, restores) => {
  const { store, overlay, scrollChatToBottom } = setUp([TABLET], {}, atEnd);
  overlay.setFloatingSidebarOpen(true);
  // The chat changes while the drawer is open, and closing compares its key with the one noted at
  // opening.
  store.set({ selected: { kind: "dm", id: peer } });
  overlay.closeMobileSidebar({ suppressStickBottomRestore: suppress });
  expect(overlay.isFloatingSidebarOpen()).toBe(false);
  expect(scrollChatToBottom.mock.calls).toEqual(restores);
});

test("a click on the dimmed layer closes an overlaid panel first, and the sidebar only without one", () => {
  const { store, layout, overlay, closeRightPanel } = setUp([TABLET, LAPTOP], {
    rightPanel: { kind: "dm", id: PEER_ID },
  });
  overlay.setFloatingSidebarOpen(true);
  layout.navOverlay.click();
  expect([closeRightPanel.mock.calls.length, overlay.isFloatingSidebarOpen()]).toEqual([1, true]);

  // The mocked `closeRightPanel` leaves the store alone, so the panel has to be taken away by hand
  // before the second click can reach the sidebar.
  store.set({ rightPanel: null });
  layout.navOverlay.click();
  expect(layout.navOverlay.classList.contains("hidden")).toBe(true);
});

test("opening asks for the top of the list, but not of a redraw that comes much later", () => {
  const { layout, overlay } = setUp([PHONE]);
  overlay.setMobileSidebarOpen(true);
  expect(layout.sidebarBody.hasAttribute(RESET_MARK)).toBe(true);
  // Matches `LIST_SETTLED_MS`, when the last scroll to the top runs and the marks are removed.
  vi.advanceTimersByTime(120);
  expect(document.querySelector(`[${RESET_MARK}]`)).toBeNull();
});

test("a change of folder is sent once; only an opening archive resets the scroll", () => {
  const { store, layout } = setUp([]);
  const send = vi.fn(() => true);
  const actions = createSidebarActions({ store, sidebarBody: layout.sidebarBody, send });
  // The unknown id changes nothing, the padded one is read as `archive`, and the third repeats it,
  // which leaves one frame.
  for (const id of ["missing", " ARCHIVE ", "archive"]) actions.onSetSidebarFolderId(id);
  const folders = { v: 1, active: "archive", folders: [] };
  expect(send.mock.calls).toEqual([[{ type: "prefs_set", values: { chat_folders: folders } }]]);

  // The archive is already open here, so the first toggle closes it. Nothing in this test removes
  // a mark, so opening has to come last.
  for (const open of [false, true]) {
    actions.onToggleSidebarArchive();
    expect([store.get().sidebarArchiveOpen, layout.sidebarBody.hasAttribute(RESET_MARK)]).toEqual([open, open]);
  }
});
