/*
 * Checks that a sync writes the meta tag twice even when its colour is already right.
 */
import { expect, test, vi } from "vitest";
import { scheduleThemeColorSync } from "./theme-color";

test("the browser hears of a change even if its bars should have the colour already", async () => {
  document.documentElement.style.setProperty("--header-bg", "#ffffff");
  document.head.innerHTML = '<meta name="theme-color" content="#ffffff" />';
  const formerColors = new Set<string | null>();
  const observer = new MutationObserver((changes) => {
    for (const { oldValue } of changes) formerColors.add(oldValue);
  });
  observer.observe(document.head, { subtree: true, attributeFilter: ["content"], attributeOldValue: true });

  scheduleThemeColorSync();
  // The old values are "#ffffff" and then "#fffffffe", the passing colour. The later syncs repeat
  // these two, so the set stays at two.
  await vi.waitFor(() => expect(formerColors.size).toBe(2));
  expect(document.querySelector("meta")?.content).toBe("#ffffff");
});
