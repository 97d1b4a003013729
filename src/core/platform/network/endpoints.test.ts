/*
 * Checks where the gateway, public and meeting addresses come from. Each case fakes a page
 * location, a shell or a build setting before it calls the getters, which read them afresh each
 * time. Environment stubs last for one test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fakeAndroidShell, fakeLocation } from "../../../testing/fakes/fake-device";
import { getGatewayUrl, getMeetBaseUrl, getPublicBaseUrl } from "./endpoints";

const endpoints = () => [getGatewayUrl(), getPublicBaseUrl(), getMeetBaseUrl()];

// Vitest runs with DEV on, which would move the page's gateway to port 8787 and supply a meeting
// address on any host.
beforeEach(() => void vi.stubEnv("DEV", false));
afterEach(() => void vi.unstubAllEnvs());

// Port 5173 is not a standard one, so the gateway is sought at 8787 on the same host; a file page
// has no hostname and gets 127.0.0.1.
test.each([
  ["https://chat.test/app", ["wss://chat.test/ws", "https://chat.test/", ""]],
  ["http://10.0.0.2:5173/", ["ws://10.0.0.2:8787/ws", "http://10.0.0.2:5173/", ""]],
  ["file:///opt/index.html", ["ws://127.0.0.1:8787/ws", "", ""]],
  [
    "https://www.tolvira.example/",
    ["wss://www.tolvira.example/ws", "https://www.tolvira.example/", "https://meet.tolvira.example"],
  ],
])("without configuration the page at %s decides", (href, expected) => {
  fakeLocation(href);
  expect(endpoints()).toEqual(expected);
});

test("the desktop shell's addresses are normalised, and a malformed one is skipped", () => {
  fakeLocation("https://chat.test/");
  const config = {
    gatewayUrl: "https://a.test",
    publicBaseUrl: "https://b.test/x?q#f",
    meetBaseUrl: "https://c.test/",
  };
  vi.stubGlobal("tolviraDesktop", { config });
  // An https address fails normalizeWsUrl, so the gateway falls through to the page's host.
  expect(endpoints()).toEqual(["wss://chat.test/ws", "https://b.test/x/", "https://c.test"]);
});

test("the Android shell never falls back to its local page", () => {
  fakeLocation("https://localhost/");
  fakeAndroidShell({ meetBaseUrl: "https://c.test" });
  expect(endpoints()).toEqual(["wss://tolvira.example/ws", "https://tolvira.example/", "https://c.test"]);
});

test("a build setting wins over a shell", () => {
  fakeAndroidShell({ gatewayUrl: "wss://shell.test/ws" });
  vi.stubEnv("GATEWAY_URL", " wss://built.test/ws ");
  expect(getGatewayUrl()).toBe("wss://built.test/ws");
});
