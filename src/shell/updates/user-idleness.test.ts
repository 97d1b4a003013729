import { expect, test } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import { signedInStore } from "../../testing/app-store";
import { fakeDevice, USER_AGENTS } from "../../testing/fakes/fake-device";
import { isIdleForPwaUpdate } from "./user-idleness";

const COMPOSER = { "data-ios-assistant": "composer" };
const DEVICES = {
  browser: () => fakeDevice({ userAgent: USER_AGENTS.windows }),
  installed: () => fakeDevice({ userAgent: USER_AGENTS.android }, ["(display-mode: standalone)"]),
  "installed on iOS": () => fakeDevice({ userAgent: USER_AGENTS.iphone }, ["(display-mode: standalone)"]),
};

test.each<[keyof typeof DEVICES, Record<string, string>, string, number, boolean]>([
  ["browser", COMPOSER, " ", 2000, false],
  ["browser", COMPOSER, " ", 3000, true],
  ["browser", {}, "", 60_000, false],
  ["browser", COMPOSER, "черновик", 60_000, false],
  ["installed", COMPOSER, "черновик", 11_000, false],
  ["installed", COMPOSER, "черновик", 12_000, true],
  ["installed on iOS", COMPOSER, "черновик", 60_000, false],
])("%s, a focused field %j holding '%s' for %i ms is idle: %s", (device, attributes, value, quietMs, idle) => {
  DEVICES[device]();
  Object.assign(document.body.appendChild(buildElement("textarea", attributes)), { value }).focus();
  const lastInputAt = Date.now() - quietMs;
  const probes = {
    getLastUserInputAt: () => lastInputAt,
    hasPendingHistoryActivityForUpdate: () => false,
    hasPendingPreviewActivityForUpdate: () => false,
  };
  expect(isIdleForPwaUpdate(signedInStore().get(), probes)).toBe(idle);
});
