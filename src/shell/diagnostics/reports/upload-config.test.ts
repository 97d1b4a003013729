import { expect, test, vi } from "vitest";
import { fakeLocation } from "../../../testing/fakes/fake-device";
import { readDebugReportConfig } from "./upload-config";

function configAt(query: string) {
  fakeLocation(`https://app.test/?${query}`);
  return readDebugReportConfig();
}

test.each([
  ["", { enabled: false, endpoint: "", eventEndpoint: "", intervalMs: 90_000 }],
  ["debug_report=1", { enabled: false }],
  ["debug_report=1&debug_report_url=https://other.test/client/report", { enabled: false, endpoint: "" }],
  ["dbg_report_url=/a/client/report/?x=1", { eventEndpoint: "https://app.test/a/client/event?x=1" }],
  ["debug_report=on&debug_report_url=/logs", { enabled: true, eventEndpoint: "https://app.test/logs/client/event" }],
  ["debug_report_url=/r&debug_report_upload=1&debug_event_upload=0", { autoUpload: false }],
  ["debug_report_interval=5000", { intervalMs: 10_000 }],
  ["debug_report_interval=soon", { intervalMs: 90_000 }],
])("the address ?%s", (query, expected) => {
  expect(configAt(query)).toMatchObject(expected);
});

test("stored settings serve the next page, and the token is not among them", () => {
  vi.stubGlobal("__TOLVIRA_DEBUG_TOKEN__", " secret ");
  const config = configAt("debug_report=1&debug_report_interval=20000&debug_persist=1");
  expect(config).toMatchObject({ endpoint: "https://app.test/debug/client/report", eventToken: "secret" });
  expect(configAt("")).toEqual(config);
  expect(JSON.stringify({ ...localStorage })).not.toContain("secret");
});
