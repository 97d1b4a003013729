/*
 * Checks that what happens on a gateway opened ahead of the app reaches the app later and in
 * order. `openPage` opens the gateway at once; `startApp` then hands over a listener and connects,
 * and `letFramesIn` resolves the code that frames wait for. Frames, statuses, roles and written
 * sends land in one list, `heard`, so that their order can be compared.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { createDeferred } from "../../core/async/deferred";
import { lazyModule } from "../../core/async/lazy-module";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { stubSockets } from "../../testing/fakes/fake-socket";
import { stubTabSharing } from "../../testing/fakes/fake-tabs";
import { openEarlyGateway } from "./early-gateway";
import type { GatewayListener } from "./gateway";

function openPage(pageId: string) {
  const { gateway, handOver } = openEarlyGateway("ws://gateway.test/ws", pageId);
  onTestFinished(() => gateway.close());
  const frameCode = createDeferred<string>();
  const heard: string[] = [];
  const onMessage = vi.fn((frame: GatewayMessage) => void heard.push(frame.type));
  const listener: GatewayListener = {
    onMessage,
    onStatus: ({ conn }) => heard.push(conn),
    onRole: (role) => heard.push(role),
    onSendWritten: ({ localId }) => heard.push(`written ${localId}`),
    onSendFailed: () => {},
    listUnansweredSends: () => [],
    onUnansweredSends: () => {},
    onLogoutElsewhere: () => {},
  };

  function startApp(): void {
    handOver(
      listener,
      lazyModule(() => frameCode.promise),
    );
    // The handover delivers in a microtask, so the app hears nothing while it is still being
    // built.
    expect(heard).toEqual([]);
    gateway.connect();
  }

  return { gateway, heard, onMessage, startApp, letFramesIn: () => frameCode.resolve("here") };
}

function openBrowser() {
  vi.useFakeTimers();
  return { sockets: stubSockets(), ...stubTabSharing() };
}

test("what happens before the app's code has come reaches it in order, and what it causes comes behind", async () => {
  const { sockets, settle } = openBrowser();
  const page = openPage("a");
  await settle();
  sockets.latest().accept();
  for (const type of ["welcome", "auth_ok"]) sockets.latest().push({ type });
  const sendOnNextFrame = (localId: string) =>
    page.onMessage.mockImplementationOnce((frame) => {
      page.heard.push(frame.type);
      page.gateway.send({ type: "send", to: "7", text: "да" }, { localId, chatKey: "dm:7" });
      page.heard.push("sent");
    });
  sendOnNextFrame("1");

  page.startApp();
  await settle();
  // `welcome` is a frame and its code has not come, so it waits with everything behind it. What
  // happened before it is told already.
  expect(page.heard.splice(0).slice(-3)).toEqual(["leader", "connecting", "connected"]);
  page.letFramesIn();
  await settle();
  // The send is written while `welcome` is being handled, but `auth_ok` was already waiting, so
  // the report of it comes last.
  expect(page.heard.splice(0)).toEqual(["welcome", "sent", "auth_ok", "written 1"]);

  sendOnNextFrame("2");
  sockets.latest().push({ type: "roster" });
  // Now nothing is waiting, so the report arrives within the call to `send`, before `sent` is
  // noted.
  expect(page.heard).toEqual(["roster", "written 2", "sent"]);
  expect(sockets.all).toHaveLength(1);
});

test("a connection is reported as lost only after its frames, however late the code that handles them", async () => {
  const { sockets, settle } = openBrowser();
  const page = openPage("a");
  page.startApp();
  await settle();
  sockets.latest().accept();
  sockets.latest().push({ type: "auth_ok" });
  sockets.latest().drop();
  page.letFramesIn();
  await settle();
  expect(page.heard.slice(-3)).toEqual(["connected", "auth_ok", "disconnected"]);
});

test("a page beside another that leads is told the state of the connection once its app is there", async () => {
  const { sockets, settle } = openBrowser();
  const [leader, follower] = [openPage("a"), openPage("b")];
  await settle();
  sockets.latest().accept();
  sockets.latest().push({ type: "welcome" });
  await settle();
  for (const page of [leader, follower]) {
    page.startApp();
    page.letFramesIn();
  }
  await settle();
  // What the follower had queued is thrown away at the handover, and connecting tells it the state
  // anew. Keeping both would repeat entries here.
  expect(follower.heard).toEqual(["connecting", "connected", "welcome"]);
});
