/*
 * Measures how long the app has to be left alone before an update may apply, by moving a fake
 * clock one second at a time. The real idleness check runs with probes that report nothing
 * pending, so what differs between the cases is sign-in and activity.
 */
import { expect, test, vi } from "vitest";
import { HOUR_MS } from "../core/units";
import { isIdleForPwaUpdate } from "../shell/updates/user-idleness";
import { signedInStore } from "../testing/app-store";
import { setPageHidden } from "../testing/fakes/fake-tabs";
import { installUserActivity } from "./user-activity";

/**
 * The page stays hidden for an hour, so any earlier input is long past when it returns.
 */
function comeBack(): void {
  setPageHidden(true);
  vi.advanceTimersByTime(HOUR_MS);
  setPageHidden(false);
}

test.each<[string, number, boolean, () => void]>([
  ["comes back to the chats", 30, true, comeBack],
  ["comes back to the sign-in page", 0, false, comeBack],
  ["has only just opened the sign-in page", 0, false, () => {}],
  ["has just begun to type there", 3, false, () => window.dispatchEvent(new Event("keydown"))],
])("an update leaves whoever %s %i seconds", (_, seconds, authed, useApp) => {
  vi.useFakeTimers();
  const store = signedInStore({ authed });
  const { getLastUserInputAt } = installUserActivity(store);
  const isNothingPending = { hasWaitingShare: () => false, hasPendingHistoryActivityForUpdate: () => false };
  const probes = { getLastUserInputAt, ...isNothingPending, hasPendingPreviewActivityForUpdate: () => false };

  useApp();
  let passed = 0;
  // The limit of 60 makes an update that never gets its chance fail the test instead of looping
  // forever. Coming back signed in takes 30 steps of 1000, the 30 000 of `READING_MS`.
  for (; passed < 60 && !isIdleForPwaUpdate(store.get(), probes); passed++) vi.advanceTimersByTime(1000);
  expect(passed).toBe(seconds);
});
