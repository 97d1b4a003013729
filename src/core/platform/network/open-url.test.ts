/*
 * Runs both ways of opening an address against a faked window.open, once granting a tab and once
 * refusing it.
 */
import { expect, test, vi } from "vitest";
import { fakeLocation } from "../../../testing/fakes/fake-device";
import { openSystemUrl, openUrlInNewTab } from "./open-url";

const ADDRESS = "https://meet.test/room";

test("an opened tab is reported as opened, and knows nothing of this page", () => {
  const { assign } = fakeLocation("https://chat.test/");
  // The opener starts out set, so the null recorded at the click proves that it was cut before the
  // link was followed.
  const tab = { opener: window, document: document.implementation.createHTMLDocument() };
  const followed: unknown[] = [];
  tab.document.addEventListener("click", (event) => {
    // The click is only recorded; nothing is meant to navigate.
    event.preventDefault();
    if (event.target instanceof HTMLAnchorElement) followed.push([event.target.href, event.target.rel, tab.opener]);
  });
  // Like a browser, hands back nothing when asked for a window without an opener.
  vi.stubGlobal("open", (_url: string, _target: string, features = "") =>
    /noopener|noreferrer/.test(features) ? null : tab,
  );

  expect(openUrlInNewTab(` ${ADDRESS} `)).toBe(true);
  expect(followed).toEqual([[ADDRESS, "noreferrer", null]]);
  openSystemUrl(ADDRESS);
  expect(assign).not.toHaveBeenCalled();
});

test("a blocked tab is reported, and a system address then opens in this page", () => {
  const { assign } = fakeLocation("https://chat.test/");
  // A null from window.open is how a blocked pop-up shows, and only then may location.assign take
  // this page away.
  vi.stubGlobal("open", () => null);
  expect(openUrlInNewTab(ADDRESS)).toBe(false);
  openSystemUrl(ADDRESS);
  expect(assign.mock.calls).toEqual([[ADDRESS]]);
});
