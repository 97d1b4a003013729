import { afterEach, expect, test, vi } from "vitest";
import { pushDebugError, pushDebugEvent } from "../../../core/diagnostics/debug-events";
import { buildElement } from "../../../core/dom/build-element";
import type { Send } from "../../../core/model/frames/gateway-message";
import { signedInStore } from "../../../testing/app-store";
import { fakeLocation } from "../../../testing/fakes/fake-device";
import { installDebugMonitorFeature } from "./debug-monitor";

let uninstall = () => {};
afterEach(() => uninstall());

function startMonitor(query = "") {
  vi.useFakeTimers();
  fakeLocation(`https://app.test/${query}`);
  const fetch = vi.fn(async (_url: string, _init: RequestInit) => new Response("{}"));
  vi.stubGlobal("fetch", fetch);
  const send = vi.fn<Send>(() => true);
  const gateway = { send };
  const store = signedInStore();
  const mount = document.body;
  const debugHud = { isEnabled: () => true, log: () => {} };
  const feature = installDebugMonitorFeature({ store, gateway, mount, chatHost: mount, debugHud });
  uninstall = feature.dispose;
  const recorded = (kind: string) =>
    feature.monitor.dump().flatMap((event) => (event.kind === kind ? [event.data] : []));
  return { ...feature, store, fetch, send, gateway, recorded };
}

test("a watched send keeps its tag, and switching off gives everything back", () => {
  const { gateway, send, fetch, recorded, setDebugMonitorEnabled } = startMonitor();
  const frame = { type: "send", to: "7", text: "я".repeat(300) } as const;
  const tag = { localId: "l1", chatKey: "dm:7" };
  expect(gateway.send(frame, tag)).toBe(true);
  expect(send).toHaveBeenCalledWith(frame, tag);
  expect(recorded("gateway.out")).toEqual([
    { type: "send", peer: "7", key_count: 3, text: `${"я".repeat(188)}…(300)` },
  ]);

  setDebugMonitorEnabled(false);
  pushDebugEvent("file.late", 1);
  expect([gateway.send, globalThis.fetch, globalThis.__tolvira_debug_on_gateway_in]).toEqual([send, fetch, undefined]);
  expect(recorded("file.late")).toEqual([1]);
  expect(document.querySelector(".debug-toggle")).toBeNull();
});

test.each([
  [
    { url: "/files/1?t=s&Signature=s#s" },
    { url: "https://app.test/files/1?t=%3Credacted%3E&Signature=%3Credacted%3E" },
  ],
  [{ file: { thumbUrl: "data:image/png;base64,s" } }, { file: { thumbUrl: "data:<redacted>" } }],
  [{ src: `/a?q=${"s".repeat(100)}` }, { src: "https://app.test/a?q=%3Ctrimmed%3E" }],
  [["GET https://x.test/f?token=s failed"], ["GET https://x.test/f?token=%3Credacted%3E failed"]],
])("an address that a module pushes is redacted: %j", (data, redacted) => {
  const { recorded } = startMonitor();
  pushDebugEvent("file.test", data);
  expect(recorded("file.test")).toEqual([redacted]);
});

test("nothing of a user who has left reaches the next one's report", async () => {
  const { store, monitor } = startMonitor();
  store.set({ status: "начато" });
  pushDebugEvent("file.test", "Завещание.pdf");
  store.set({ selfId: null, authed: false });
  store.set({ selfId: "9", authed: true });
  expect(JSON.stringify(await monitor.buildReport())).not.toContain("Завещание");
});

test("what is kept stays bounded", () => {
  const { monitor, recorded } = startMonitor();
  const rows = Array.from({ length: 200 }, (_, id) => ({ attachment: { kind: "file", file_id: `f${id}` } }));
  globalThis.__tolvira_debug_on_gateway_in?.({ type: "history_result", rows });
  const file_attachments = { total: 180, missing_mime: 180, sample: { length: 8 } };
  expect(recorded("gateway.in")).toMatchObject([{ messages: 200, file_attachments }]);

  for (let index = 0; index < 2601; index += 1) pushDebugEvent("n", index);
  expect([monitor.dump().length, monitor.dump()[0]?.data]).toEqual([2600, 1]);
});

test("nothing typed is recorded", () => {
  const { recorded } = startMonitor();
  const field = document.body.appendChild(buildElement("input"));
  const press = (target: Element, key: string) =>
    target.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  press(field, "Tab");
  press(document.body, "a");
  press(document.body, "Enter");
  expect(recorded("ui.key")).toMatchObject([{ key: "Enter" }]);
});

test("the corner button counts errors until they are cleared", async () => {
  const { monitor, store } = startMonitor();
  pushDebugError("a", "раз");
  pushDebugError("b", new Error("два"));
  store.set({ status: "готово" });
  await vi.advanceTimersByTimeAsync(20);
  const label = () => document.querySelector(".debug-toggle")?.textContent;
  expect(label()).toBe("DBG (2)");
  monitor.clear();
  expect(label()).toBe("DBG");
});

test("the panel scans the chat's previews and copies the report", async () => {
  const { recorded } = startMonitor();
  const writeText = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
  const preview = (id: string, extra = "") =>
    buildElement("button", { class: `chat-file-preview ${extra}`, "data-file-id": id });
  document.body.append(preview("shown"), preview("missing", "chat-file-preview-empty"));
  for (const button of document.querySelectorAll<HTMLElement>(".debug-panel button")) {
    if (["Scan media", "Copy report"].includes(button.textContent)) button.click();
  }
  await vi.advanceTimersByTimeAsync(0);
  expect(recorded("media.scan")).toMatchObject([{ total: 2, empty: 1, broken: 0, sample: [{ fileId: "missing" }] }]);
  expect(writeText).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('"kind": "media.scan"'));
  expect(recorded("report.copy.done")).toHaveLength(1);
});

test("a refused batch goes again, and a large one goes without keep-alive", async () => {
  const { fetch, recorded } = startMonitor("?debug_report=1&debug_report_url=/client/report");
  await vi.advanceTimersByTimeAsync(0);
  expect(fetch.mock.calls).toMatchObject([["https://app.test/client/report", { keepalive: true }]]);

  pushDebugEvent("large", "я".repeat(20_000));
  fetch.mockClear().mockResolvedValueOnce(new Response(null, { status: 500 }));
  await vi.advanceTimersByTimeAsync(16_100);
  const batch = ["https://app.test/client/event", { keepalive: false, body: expect.stringContaining('"large"') }];
  expect(fetch.mock.calls).toMatchObject([batch, batch]);
  expect(recorded("event.upload.fail")).toMatchObject([{ status: 500 }]);
  expect(fetch.mock.lastCall?.[1].body).not.toContain("event.upload.fail");
});
