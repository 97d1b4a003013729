/*
 * Drives the viewport metrics with faked window sizes and reads the outcome from the CSS variables
 * and classes on the root element. Each page starts with a pass at 844 px, the full height against
 * which later sizes are judged. A test then focuses a field, changes the sizes and lets a frame
 * pass, since a resize takes effect with the next frame. Most of the cases set a real keyboard
 * apart from something else that takes height away, such as a zoom, a turn or a smaller window.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { fakeDevice, USER_AGENTS } from "../../../testing/fakes/fake-device";
import { buildElement } from "../../dom/build-element";
import { installViewportMetrics } from "./install-viewport-metrics";

const root = document.documentElement;
const variable = (name: string) => root.style.getPropertyValue(name);
const isKeyboardOpen = () => root.classList.contains("kbd-open");

const ANDROID = { userAgent: USER_AGENTS.android, maxTouchPoints: 5 };
const IPHONE = { userAgent: USER_AGENTS.iphone, maxTouchPoints: 5, vendor: "Apple Computer, Inc." };
const MAC = { userAgent: USER_AGENTS.mac, vendor: "Apple Computer, Inc." };

/**
 * Changes the sizes without telling anyone; `resize` adds the event. Unless told otherwise, the
 * visible part is as high as the window, not moved and not scaled.
 */
function tellSizes(height: number, { visual = height, top = 0, width = 390, scale = 1 } = {}) {
  vi.stubGlobal("innerWidth", width);
  vi.stubGlobal("innerHeight", height);
  vi.stubGlobal("visualViewport", Object.assign(new EventTarget(), { width, height: visual, offsetTop: top, scale }));
}

function resize(...sizes: Parameters<typeof tellSizes>) {
  tellSizes(...sizes);
  window.dispatchEvent(new Event("resize"));
  vi.advanceTimersToNextFrame();
}

/** As Safari tells it: the window shrinks as well, in whole pixels, and only the document keeps its size. */
function pinch(scale: number, { visual = 844, top = 0 } = {}) {
  // These two stay fixed while the window shrinks: at a scale of 1.8 it measures 217 by 469 px,
  // but the document still 390 by 844.
  vi.spyOn(root, "clientWidth", "get").mockReturnValue(390);
  vi.spyOn(root, "clientHeight", "get").mockReturnValue(844);
  resize(Math.round(844 / scale), { visual: Math.round(visual / scale), top, width: Math.round(390 / scale), scale });
}

/**
 * The device must be faked before the metrics are installed, and disposing after each test keeps
 * its listeners and root styles out of the next one.
 */
function openPage(device: object, screenHeight = 844) {
  vi.useFakeTimers();
  fakeDevice(device);
  vi.stubGlobal("screen", { height: screenHeight });
  const field = document.body.appendChild(buildElement("input"));
  const dispose = installViewportMetrics(document.body);
  onTestFinished(dispose);
  resize(844);
  return { field, dispose };
}

test("the height is published on the root and the mount element until disposed", () => {
  const { dispose } = openPage({});
  expect([variable("--app-vh"), document.body.style.getPropertyValue("--vh")]).toEqual(["844px", "8.44px"]);
  resize(700, { visual: 700 });
  // This pass is still waiting for its frame when the metrics are disposed of. Had the frame
  // written its values afterwards, the root would have styles again.
  window.dispatchEvent(new Event("resize"));
  dispose();
  vi.advanceTimersToNextFrame();
  expect(root.style.length).toBe(0);
});

// Losing 31 of 844 px is no keyboard, losing 32 is. With 150 px left the keyboard is recognised,
// but the app keeps its full height.
test.each([
  [813, false, "844px"],
  [812, true, "812px"],
  [150, true, "844px"],
])("with a focused field and %i px left visible, keyboard: %s", (visual, open, height) => {
  openPage(ANDROID).field.focus();
  resize(844, { visual });
  expect([isKeyboardOpen(), variable("--app-vh")]).toEqual([open, height]);
});

// What remains below the visible part is 844 - 500 - 244 = 100 px. With an offset of 344 nothing
// remains, so the bottom variable is not set.
test.each([
  ["follows a browser that has panned by a part of the keyboard's height", 500, 244, ["500px", "244px", "100px"]],
  ["follows a browser that has panned by the keyboard's whole height", 500, 344, ["500px", "344px", ""]],
  ["stays where it is if the keyboard leaves it too little room", 150, 694, ["844px", "", ""]],
])("the app %s", (_, visual, top, expected) => {
  openPage(ANDROID).field.focus();
  resize(844, { visual, top });
  expect(["--app-vh", "--app-vv-top", "--app-vv-bottom"].map(variable)).toEqual(expected);
  expect([isKeyboardOpen(), variable("--safe-bottom-pad")]).toEqual([true, "0px"]);
  expect(root.classList.contains("app-vv-offset")).toBe(expected[1] !== "");
});

// The page is still 300 px up after the blur in each row. A visible height of 500 means the
// keyboard has not gone yet, and 804 is just 844 divided by the zoom of 1.05.
test.each([
  ["is brought back when an iPhone's keyboard has closed", IPHONE, {}, [[0, 0]]],
  ["is left alone while the keyboard still closes", IPHONE, { visual: 500 }, []],
  ["is left alone where the user has zoomed in", IPHONE, { visual: 804, scale: 1.05 }, []],
  ["is left alone on other systems", ANDROID, {}, []],
])("a page that has moved up %s", (_, device, view, expected) => {
  const scrollTo = vi.fn();
  vi.stubGlobal("scrollTo", scrollTo);
  const { field } = openPage(device);
  field.focus();
  resize(844, { top: 300 });
  expect(scrollTo).not.toHaveBeenCalled();
  field.blur();
  resize(844, { top: 300, ...view });
  expect(scrollTo.mock.calls).toEqual(expected);
});

// The zoom explains both sizes: 844 / 1.8 is 469, and 980 by 2121 px at a scale of 0.4 cover about
// 392 by 848 on the screen.
test.each([
  ["zooming in with a touchpad", [], 844, { visual: 469, scale: 1.8 }],
  ["a phone's desktop site", ["(pointer: coarse)"], 2121, { width: 980, scale: 0.4 }],
])("%s is no keyboard, also while typing", (_, pointer, height, zoomed) => {
  openPage({}).field.focus();
  fakeDevice({}, pointer);
  resize(height, zoomed);
  expect([isKeyboardOpen(), variable("--app-vh")]).toEqual([false, `${height}px`]);
});

test.each([
  ["a Mac", MAC, []],
  ["an iPhone", IPHONE, ["(pointer: coarse)"]],
])(
  "who enlarges the page in Safari on %s sees the app keep its height, and can move the page",
  (_, device, pointer) => {
    const { field } = openPage(device);
    fakeDevice(device, pointer);
    pinch(1.8, { top: 100 });
    expect(variable("--app-vh")).toBe("844px");
    field.focus();
    // The window falls to 196 px with a field focused, which without the scale would look like a
    // keyboard.
    pinch(4.3, { top: 100 });
    expect([isKeyboardOpen(), variable("--app-vh")]).toEqual([false, "844px"]);
    expect(root.classList.contains("is-pinched")).toBe(true);
    pinch(1);
    expect(root.classList.contains("is-pinched")).toBe(false);
  },
);

test("an iPhone's keyboard moves nothing on an enlarged page until it closes", () => {
  const { field } = openPage(IPHONE);
  fakeDevice(IPHONE, ["(pointer: coarse)"]);
  field.focus();
  resize(844, { visual: 500, top: 200 });
  const place = () => ["--app-vh", "--app-vv-top"].map(variable);
  expect(place()).toEqual(["500px", "200px"]);
  // As a pinch begins, it can't be told from a page zoom, and takes off a pixel.
  pinch(1.002, { visual: 500, top: 200 });
  // The window is now 422 px high with 250 visible and an offset of 40, yet the app keeps the
  // place it had before the pinch.
  pinch(2, { visual: 500, top: 40 });
  expect(place()).toEqual(["499px", "200px"]);
  // With the field left and the whole window visible again, the place is given up although the
  // page is still enlarged.
  field.blur();
  pinch(2);
  expect(place()).toEqual(["844px", ""]);
  field.focus();
  // In the opposite order, with the page enlarged before the keyboard opens, the app does not
  // follow at all.
  pinch(2, { visual: 500, top: 400 });
  expect(place()).toEqual(["844px", ""]);
});

test("an iPhone's own page zoom is no pinch, although it has a scale, too", () => {
  openPage(IPHONE).field.focus();
  fakeDevice(IPHONE, ["(pointer: coarse)"]);
  // Here the document shrinks along with the window, 340 against 339.1 px, whereas in a pinch it
  // would stay at 390. The 304 px missing from 734 are therefore a keyboard.
  vi.spyOn(root, "clientWidth", "get").mockReturnValue(340);
  resize(734, { visual: 430, width: 339.1, scale: 1.15 });
  expect([isKeyboardOpen(), variable("--app-vh")]).toEqual([true, "430px"]);
});

test("back from another app's keyboard, an iPhone's app grows although nothing tells of it", () => {
  openPage(IPHONE);
  tellSizes(844, { visual: 500 });
  document.dispatchEvent(new Event("visibilitychange"));
  vi.advanceTimersToNextFrame();
  expect(variable("--app-vh")).toBe("500px");
  // No event follows this change, so the new height can only be found by a later look that the
  // return to the page has set off.
  tellSizes(844);
  vi.advanceTimersByTime(1000);
  expect(variable("--app-vh")).toBe("844px");
});

test("a keyboard that shrinks the whole window is seen on every pass", () => {
  openPage(ANDROID).field.focus();
  resize(500);
  // The second pass sees no change from the first, so the keyboard must be judged against the full
  // 844 px and not against the previous size.
  resize(500);
  expect(isKeyboardOpen()).toBe(true);
});

test("a window that was made shorter is no keyboard", () => {
  const { field } = openPage(ANDROID);
  // The window was already 500 px high when typing began, so nothing has been lost since.
  resize(500);
  field.focus();
  resize(500);
  expect(isKeyboardOpen()).toBe(false);
});

// Both lose 454 px of height. The phone's width changes with it; the desktop window keeps its
// width, but the device has no touch.
test.each([
  ["rotating a phone", ANDROID, 844],
  ["resizing a desktop window", {}, 390],
])("%s while typing is no keyboard", (_, device, width) => {
  openPage(device).field.focus();
  resize(390, { width });
  expect(isKeyboardOpen()).toBe(false);
});

test("a turn that is announced before the width has changed is no keyboard either", () => {
  openPage(ANDROID).field.focus();
  // The width stays at 390, so this announcement is all that tells the turn from a keyboard.
  window.dispatchEvent(new Event("orientationchange"));
  resize(390);
  expect(isKeyboardOpen()).toBe(false);
});

test("on iOS a tap on a field counts as typing for a moment", () => {
  // The field is tapped but never focused. The tap still counts after a second, and no longer
  // about 300 ms later.
  openPage(IPHONE).field.dispatchEvent(new Event("pointerdown", { bubbles: true }));
  vi.advanceTimersByTime(1000);
  resize(844 - 96);
  expect(isKeyboardOpen()).toBe(true);
  vi.advanceTimersByTime(300);
  resize(844 - 96);
  expect(isKeyboardOpen()).toBe(false);
});

// A strip of 34 px is used whole, one of 60 is cut to 44 for the gap and 34 for the padding, and
// one of 130 sets neither.
test.each([
  [34, ["34px", "34px"]],
  [60, ["44px", "34px"]],
  [130, ["", ""]],
])("installed iOS with a screen %i px taller than the window", (strip, expected) => {
  openPage({ ...IPHONE, standalone: true }, 844 + strip);
  expect(["--app-gap-bottom", "--safe-bottom-pad"].map(variable)).toEqual(expected);
});
