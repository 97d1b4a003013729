import { expect, test, vi } from "vitest";
import { HOUR_MS } from "../core/units";
import { isIdleForPwaUpdate } from "../shell/updates/user-idleness";
import { signedInStore } from "../testing/app-store";
import { setPageHidden } from "../testing/fakes/fake-tabs";
import { installUserActivity } from "./user-activity";

test.each([
  ["chats", 30, true],
  ["sign-in page", 0, false],
])("an update leaves whoever comes back to the %s %i seconds to read", (_, seconds, authed) => {
  vi.useFakeTimers();
  const store = signedInStore({ authed });
  const { getLastUserInputAt } = installUserActivity(store);
  const isNothingPending = { hasWaitingShare: () => false, hasPendingHistoryActivityForUpdate: () => false };
  const probes = { getLastUserInputAt, ...isNothingPending, hasPendingPreviewActivityForUpdate: () => false };

  setPageHidden(true);
  vi.advanceTimersByTime(HOUR_MS);
  setPageHidden(false);
  let passed = 0;
  for (; passed < 60 && !isIdleForPwaUpdate(store.get(), probes); passed++) vi.advanceTimersByTime(1000);
  expect(passed).toBe(seconds);
});
