import { expect, test, vi } from "vitest";
import type { AppState } from "../core/model/app-state";
import { HOUR_MS } from "../core/units";
import { isIdleForPwaUpdate } from "../shell/updates/user-idleness";
import { signedInStore } from "../testing/app-store";
import { setPageHidden } from "../testing/fakes/fake-tabs";
import { installUserActivity } from "./user-activity";

/** Somebody comes back after an hour and touches nothing. Answers after how many seconds an update may come, if at all. */
function visit(seconds: number, isIdle: () => boolean): number | null {
  setPageHidden(true);
  vi.advanceTimersByTime(HOUR_MS);
  setPageHidden(false);
  for (let passed = 0; passed < seconds; passed++) {
    if (isIdle()) return passed;
    vi.advanceTimersByTime(1000);
  }
  return null;
}

function openPage(state: Partial<AppState>) {
  vi.useFakeTimers();
  const store = signedInStore(state);
  const { getLastUserInputAt } = installUserActivity(store);
  const isNothingPending = { hasWaitingShare: () => false, hasPendingHistoryActivityForUpdate: () => false };
  const probes = { getLastUserInputAt, ...isNothingPending, hasPendingPreviewActivityForUpdate: () => false };
  return () => isIdleForPwaUpdate(store.get(), probes);
}

test.each([
  ["chats", 30, true],
  ["sign-in page", 0, false],
])("an update leaves whoever comes back to the %s %i seconds to read", (_, seconds, authed) => {
  expect(visit(60, openPage({ authed, pwaUpdateAvailable: true }))).toBe(seconds);
});

test("an update also comes to those who only ever look in for a moment, after a day", () => {
  const isIdle = openPage({ pwaUpdateAvailable: true });
  const visits = Array.from({ length: 30 }, () => visit(20, isIdle));
  expect(visits.indexOf(0)).toBe(24);
});
