/*
 * Drives the swipe feature with synthetic pointer events on a sidebar built in memory and checks
 * which tab ends up selected and what stays drawn. Each test calls setUp for a fresh store and
 * sidebar, then plays gestures through the returned swipe helper. Fake timers control both the
 * animation fallbacks and Date.now, so the length of a gesture is exact.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { buildElement } from "../../../core/dom/build-element";
import { signedInStore } from "../../../testing/app-store";
import { createMobileSidebarTabSwipeFeature } from "./tab-swipe";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

interface Swipe {
  /** The finger's positions relative to the press. */
  path: [dx: number, dy: number][];
  ms?: number;
  startX?: number;
  pointerType?: string;
}

function setUp() {
  // Gives the viewport and the panel a width of 390 where layout reports zero, so a slow swipe
  // needs round(390 * 0.14) = 55 px to turn the tab.
  vi.stubGlobal("innerWidth", 390);
  const store = signedInStore();
  const sidebarBody = buildElement("div");
  const sidebar = buildElement("aside", {}, [sidebarBody]);
  createMobileSidebarTabSwipeFeature({
    store,
    sidebar,
    sidebarBody,
    mobileSidebarMq: { matches: true },
    isMobileSidebarOpen: () => true,
    setMobileSidebarTab: (mobileSidebarTab) => store.set({ mobileSidebarTab }),
    armSidebarClickSuppression: vi.fn(),
    onClearLongPress: vi.fn(),
  }).installEventListeners();

  function swipe({ path, ms = 200, startX = 250, pointerType = "touch" }: Swipe, { release = true } = {}): void {
    const fire = (type: string, dx = 0, dy = 0) =>
      sidebarBody.dispatchEvent(
        new PointerEvent(type, { pointerId: 1, pointerType, clientX: startX + dx, clientY: dy }),
      );
    fire("pointerdown");
    for (const [dx, dy] of path) fire("pointermove", dx, dy);
    // The finger rests after its last move, so ms is the whole time from press to release.
    vi.advanceTimersByTime(ms);
    if (release) fire("pointerup");
  }

  return { store, sidebar, sidebarBody, swipe };
}

const LEFT: Swipe = { path: [[-60, 0]] };

// The flings differ only in speed: 40 px in 40 ms is 1 px/ms and passes 0.9, while 40 px in 50 ms
// is 0.8. The edge zone is 23 px, so a press at 370 lies beyond 367. The slanted swipe fails
// because 1.5 * 45 = 67.5 exceeds 60.
test.each<[string, Swipe, string]>([
  ["60 px to the left", LEFT, "groups"],
  ["a short fling", { path: [[-40, 0]], ms: 40 }, "groups"],
  ["a short slow move", { path: [[-40, 0]], ms: 50 }, "contacts"],
  ["past the first tab", { path: [[60, 0]] }, "contacts"],
  ["a swipe that lasts a second", { ...LEFT, ms: 1000 }, "contacts"],
  ["a swipe from the screen's edge", { ...LEFT, startX: 370 }, "contacts"],
  ["a mouse", { ...LEFT, pointerType: "mouse" }, "contacts"],
  ["a slanted swipe", { path: [[-60, 45]] }, "contacts"],
  [
    "a swipe that began as a scroll",
    {
      path: [
        [-5, 20],
        [-90, 20],
      ],
    },
    "contacts",
  ],
  [
    "a swipe that drifted far down",
    {
      path: [
        [-60, 0],
        [-240, 150],
      ],
    },
    "contacts",
  ],
])("%s ends on the right tab and leaves nothing drawn", (_, gesture, tab) => {
  const { store, sidebar, sidebarBody, swipe } = setUp();
  swipe(gesture);
  // Long enough for both halves of a slide, 320 ms each by the fallback timer, and the two frames
  // between them.
  vi.advanceTimersByTime(1000);
  expect(store.get().mobileSidebarTab).toBe(tab);
  expect([sidebar.dataset.swipeActive, sidebarBody.style.overflowY]).toEqual([undefined, ""]);
});

test("the panel resists a long drag", () => {
  const { sidebar, swipe } = setUp();
  swipe(
    {
      path: [
        [-20, 0],
        [-200, 0],
      ],
    },
    { release: false },
  );
  // The band starts at round(390 * 0.28) = 109, and the other 91 px count for 0.22 each: 109 +
  // 20.02 rounds to 129. The first move only locks the swipe; the second one is drawn.
  expect(sidebar.style.getPropertyValue("--sidebar-swipe-x")).toBe("-129px");
});

test("a slide outlives the scroll that it causes, and refuses a second swipe meanwhile", () => {
  const { store, sidebar, sidebarBody, swipe } = setUp();
  swipe(LEFT);
  // Ends the outward half, so the tab has turned and the panel waits on the other side, at +390.
  vi.advanceTimersByTime(320);
  sidebarBody.dispatchEvent(new Event("scroll"));
  expect(sidebar.style.getPropertyValue("--sidebar-swipe-x")).toBe("390px");
  // This press comes 320 ms after the release, within the 650 ms cooldown.
  swipe(LEFT);
  vi.advanceTimersByTime(1000);
  expect(store.get().mobileSidebarTab).toBe("groups");
});
