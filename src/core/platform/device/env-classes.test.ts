/*
 * Runs the whole path from faked browser signals to the attributes and classes on the document
 * root. The table covers how user agents and brands are told apart, and the second test how a
 * resize reaches the root.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { fakeDevice, USER_AGENTS } from "../../../testing/fakes/fake-device";
import { installEnvClasses } from "./env-classes";

const root = document.documentElement;

// Several rows depend on the order of the checks: "FxiOS", "Edg" and the Yandex brand must win
// over the more general names that come with them. The iPhone row also shows that iOS decides the
// engine, whichever browser is named.
test.each([
  ["an iPad posing as a Mac", { userAgent: USER_AGENTS.mac, maxTouchPoints: 5 }, "ios safari webkit tablet 1"],
  ["a Mac", { userAgent: USER_AGENTS.mac }, "macos safari webkit desktop 0"],
  ["Firefox on an iPhone", { userAgent: `${USER_AGENTS.iphone} FxiOS/120` }, "ios firefox webkit mobile 0"],
  ["an Android phone", { userAgent: USER_AGENTS.android, maxTouchPoints: 5 }, "android chrome chromium mobile 1"],
  ["Edge", { userAgent: `${USER_AGENTS.windows} Edg/120` }, "windows edge chromium desktop 0"],
  [
    "a browser known only by its brand",
    { userAgent: USER_AGENTS.windows, userAgentData: { brands: [{ brand: "Chromium" }, { brand: "Yandex" }] } },
    "windows yandex chromium desktop 0",
  ],
  ["a silent browser", {}, "unknown unknown unknown desktop 0"],
])("%s is described on the document root", (_, members, expected) => {
  fakeDevice(members);
  onTestFinished(installEnvClasses());
  const facets = ["os", "browser", "engine", "device", "touch"];
  expect(facets.map((facet) => root.getAttribute(`data-env-${facet}`)).join(" ")).toBe(expected);
});

test("the device class is replaced as a touch screen grows", () => {
  // The update waits for the next frame after a resize, so the test has to run that frame itself.
  vi.useFakeTimers();
  fakeDevice({}, ["(pointer: coarse)"]);
  onTestFinished(installEnvClasses());
  const classesAt = (width: number) => {
    vi.stubGlobal("innerWidth", width);
    window.dispatchEvent(new Event("resize"));
    vi.advanceTimersToNextFrame();
    return [...root.classList].filter((name) => name.startsWith("env-device-"));
  };
  // Each width must yield exactly one class. One left over from the width before would lengthen
  // the list and fail the comparison.
  expect([600, 700, 1100].flatMap(classesAt)).toEqual(["env-device-mobile", "env-device-tablet", "env-device-desktop"]);
});
