/*
 * Checks what the client reports about itself inside a native shell, with an incomplete or failing
 * runtime, and with storage that works or is blocked.
 */
import { expect, test, vi } from "vitest";
import { blockStorage, fakeAndroidShell, fakeDevice, USER_AGENTS } from "../../../testing/fakes/fake-device";
import { getClientMeta } from "./client-meta";

test("the Android shell reports its platform and release", () => {
  fakeDevice({ userAgent: USER_AGENTS.android });
  fakeAndroidShell();
  expect(getClientMeta()).toMatchObject({
    os: "android",
    display_mode: "native",
    client_surface: "android",
    app_version_code: 17,
  });
});

// A runtime counts as native unless it clearly denies it. `JSON.parse("{")` throws, so the last
// row shows that a failing `isNative` does not hide a known platform.
test.each<[string, object, string | undefined]>([
  ["denies being native", { isNative: () => false, getPlatform: () => "android" }, undefined],
  ["only names its platform", { getPlatform: () => " Android " }, "android"],
  ["fails its own test", { isNative: () => JSON.parse("{"), getPlatform: () => "ios" }, "ios"],
])("a runtime that %s", (_, runtime, platform) => {
  vi.stubGlobal("tolviraRuntime", runtime);
  expect(getClientMeta().native_platform).toBe(platform);
});

test("ids are kept, and stand-ins for them are steady when storage is blocked", () => {
  localStorage.setItem("tolvira_device_id", "  ");
  const first = getClientMeta();
  expect(localStorage.getItem("tolvira_device_id")).toBe(first.device_id);
  expect(getClientMeta()).toEqual(first);
  blockStorage();
  expect(getClientMeta()).toMatchObject({ device_id: `tmp-${first.run_id}`, instance_id: `tab-${first.run_id}` });
});
