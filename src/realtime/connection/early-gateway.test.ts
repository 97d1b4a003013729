import { expect, onTestFinished, test, vi } from "vitest";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { stubSockets } from "../../testing/fakes/fake-socket";
import { stubTabSharing } from "../../testing/fakes/fake-tabs";
import { openEarlyGateway } from "./early-gateway";

function openPage(pageId: string) {
  const { gateway, handOver } = openEarlyGateway("ws://gateway.test/ws", pageId);
  onTestFinished(() => gateway.close());
  const heard: string[] = [];
  const onMessage = vi.fn((frame: GatewayMessage) => void heard.push(frame.type));

  /** What happens when the app's code has arrived. */
  function startApp(): void {
    handOver({
      onMessage,
      onStatus: ({ conn }) => heard.push(conn),
      onRole: (role) => heard.push(role),
      onSendWritten: ({ localId }) => heard.push(`written ${localId}`),
      onSendFailed: () => {},
      listUnansweredSends: () => [],
      onUnansweredSends: () => {},
      onLogoutElsewhere: () => {},
    });
    expect(heard).toEqual([]);
    gateway.connect();
  }

  return { gateway, heard, onMessage, startApp };
}

function openBrowser() {
  vi.useFakeTimers();
  return { sockets: stubSockets(), ...stubTabSharing() };
}

test("the app hears all that has happened before it came, and what it sends in answer comes behind that", async () => {
  const { sockets, settle } = openBrowser();
  const page = openPage("a");
  await settle();
  sockets.latest().accept();
  for (const type of ["welcome", "auth_ok", "message"]) sockets.latest().push({ type });
  page.onMessage.mockImplementationOnce((frame) => {
    page.heard.push(frame.type);
    page.gateway.send({ type: "send", to: "7", text: "да" }, { localId: "1", chatKey: "dm:7" });
    page.heard.push("sent");
  });

  page.startApp();
  await settle();
  expect(page.heard.slice(-7)).toEqual([
    "connecting",
    "connected",
    "welcome",
    "auth_ok",
    "message",
    "written 1",
    "sent",
  ]);
  expect(sockets.all).toHaveLength(1);
});

test("a page beside another that leads is told the state of the connection once its app is there", async () => {
  const { sockets, settle } = openBrowser();
  const [leader, follower] = [openPage("a"), openPage("b")];
  await settle();
  sockets.latest().accept();
  sockets.latest().push({ type: "welcome" });
  await settle();
  for (const page of [leader, follower]) page.startApp();
  await settle();
  expect(follower.heard).toEqual(["connecting", "connected", "welcome"]);
});
