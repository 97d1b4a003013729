/*
 * Checks that the day and hour of a transfer follow a time zone that changes while the program
 * runs.
 */
import { expect, test, vi } from "vitest";
import { formatTransferGroupTime } from "./transfer-time";

test("after a flight, today and yesterday are those of the new place", () => {
  const shownIn = (timeZone: string, now: string) => {
    vi.stubEnv("TZ", timeZone);
    vi.setSystemTime(now);
    return formatTransferGroupTime(Date.parse("2026-05-12T20:00Z"));
  };
  vi.useFakeTimers();
  // 20:00 UTC on 12 May is already 13 May in Tokyo, but still 12 May in Los Angeles.
  expect(shownIn("Asia/Tokyo", "2026-05-13T03:00Z")).toBe("Сегодня 05:00");
  expect(shownIn("America/Los_Angeles", "2026-05-13T14:00Z")).toBe("Вчера 13:00");
  vi.unstubAllEnvs();
});
