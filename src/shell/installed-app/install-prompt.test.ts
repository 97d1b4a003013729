/*
 * Runs the install invitation against fake browser offers, with fake timers and a mocked toast.
 * `setUp` starts the feature and returns `press`, which clicks a button of the latest toast by its
 * label. The stored time of the last refusal is both the input of the cooldown test and the result
 * that the button tests read.
 */
import { expect, test, vi } from "vitest";
import type { ShowToast } from "../../core/appearance/toast-feature";
import { signedInStore } from "../../testing/app-store";
import { fakeDevice, USER_AGENTS } from "../../testing/fakes/fake-device";
import { createPwaInstallPromptFeature } from "./install-prompt";

const KEY = "pwa_install_dismissed_at_v1";
const HOUR_MS = 3_600_000;

function browserOffer(outcome: string) {
  // A plain event with these two members is enough, since the listener looks for `prompt` and
  // `userChoice` and not for a class.
  return Object.assign(new Event("beforeinstallprompt"), {
    prompt: async () => {},
    userChoice: Promise.resolve({ outcome }),
  });
}

function setUp(offer: ReturnType<typeof browserOffer> | null, store = signedInStore()) {
  vi.useFakeTimers();
  const showToast = vi.fn<ShowToast>();
  const setPage = vi.fn();
  createPwaInstallPromptFeature({ store, showToast, setPage }).installEventListeners(offer);
  async function press(label: string) {
    // Without a toast, or without a button of that label, nothing is pressed and nothing fails.
    // The installed iOS case relies on this.
    showToast.mock.lastCall?.[1]?.actions?.find((action) => action.label === label)?.onClick?.();
    // Advancing by zero lets the promises of the browser's dialog settle before the test looks at
    // the result.
    await vi.advanceTimersByTimeAsync(0);
  }
  return { showToast, setPage, press };
}

// The limit is 168 hours: after 167 the refusal still holds, after exactly 168 it has lapsed. Of
// two offers only one leads to an invitation.
test.each([
  [7 * 24 - 1, 0],
  [7 * 24, 1],
])("%i hours after a refusal, two offers of the browser make %i invitations", (hours, invitations) => {
  localStorage.setItem(KEY, String(Date.now() - hours * HOUR_MS));
  const { showToast } = setUp(browserOffer("accepted"));
  window.dispatchEvent(browserOffer("accepted"));
  expect(showToast).toHaveBeenCalledTimes(invitations);
});

test.each([
  ["Установить", "accepted", false],
  ["Установить", "dismissed", true],
  ["Позже", "accepted", true],
])("pressing %j, with the browser's dialog %s, is a refusal: %s", async (label, outcome, refused) => {
  // A refusal one millisecond after the epoch has long lapsed, so the invitation appears. The
  // value also differs from both possible results, a removed key and the present time.
  localStorage.setItem(KEY, "1");
  await setUp(browserOffer(outcome)).press(label);
  expect(localStorage.getItem(KEY)).toBe(refused ? String(Date.now()) : null);
});

test.each([
  [false, [["help"]]],
  [true, []],
])("on iOS, installed: %s, the hint leads to the pages %j", async (standalone, pages) => {
  fakeDevice({ userAgent: USER_AGENTS.iphone, standalone });
  const { setPage, press } = setUp(null);
  // The iOS hint comes after exactly this delay, so there would be no toast to press before it.
  vi.advanceTimersByTime(1800);
  await press("Инструкция");
  expect(setPage.mock.calls).toEqual(pages);
  expect(localStorage.getItem(KEY)).toBeNull();
});

test("an offer made behind the sign-in page is shown after the sign-in, unless the app is installed by then", () => {
  for (const [event, invitations] of [
    ["", 1],
    ["appinstalled", 0],
  ] as const) {
    const store = signedInStore({ authed: false });
    const { showToast } = setUp(browserOffer("accepted"), store);
    if (event) window.dispatchEvent(new Event(event));
    // Drops the toast that reports the installation, so that only invitations are counted below.
    showToast.mockClear();
    // A change that does not sign the user in must not bring the invitation out.
    store.set({ status: "" });
    expect(showToast).not.toHaveBeenCalled();
    store.set({ authed: true });
    expect(showToast).toHaveBeenCalledTimes(invitations);
  }
});
