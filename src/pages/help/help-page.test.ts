/*
 * Checks the help page's version line, the marking of the running release and the button that
 * depends on the desktop shell.
 */
import { expect, test, vi } from "vitest";
import { CLIENT_VERSION } from "../../core/platform/updates/build-id";
import { showPage } from "../../testing/page-view";
import { createHelpPage } from "./help-page";

test("the page names the running build and marks its release notes", () => {
  const { store, texts } = showPage(createHelpPage(), {
    clientVersion: `${CLIENT_VERSION}-0123456789ab`,
    serverVersion: "1.2",
  });
  expect(texts(".info-meta")).toEqual([`Версия: v${CLIENT_VERSION} · build 0123456789ab · srv 1.2 · онлайн`]);
  expect(texts(".is-current .changelog-ver")).toEqual([`v${CLIENT_VERSION}`]);

  // The single expected text proves two things: the missing build and server version leave no gaps
  // in the line, and no release stays marked, since none is called "dev".
  store.set({ clientVersion: "dev", serverVersion: null, conn: "disconnected" });
  expect(texts(".info-meta, .is-current")).toEqual(["Версия: vdev · нет связи"]);
});

test.each([
  [{}, []],
  [{ updates: {} }, ["Проверить обновления"]],
])("a desktop shell with %o gets the buttons %o", (bridge, buttons) => {
  // The stub must come before createHelpPage, which looks for the bridge only while it builds the
  // page.
  vi.stubGlobal("tolviraDesktop", bridge);
  expect(showPage(createHelpPage()).texts("button")).toEqual(buttons);
});
