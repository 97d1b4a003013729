/*
 * Runs tabs of the client against one simulated server inside a single test. A text goes from
 * `sendChat` through the gateway to a fake socket, `server.serve` takes it in, and
 * `server.deliver` pushes the answer back to the dispatcher, which updates that tab's store. Tabs
 * meet in the shared storage, whose changes are polled and passed on to them. The fake timers, bus
 * and sockets must be in place before the first tab starts, which `simulateBrowser` sees to. After
 * that, `exchange` moves frames and `run` moves time as well.
 */
import { onTestFinished, vi } from "vitest";
import type { SendChatOptions } from "../../core/model/composer";
import type { Send } from "../../core/model/frames/gateway-message";
import { detectDeviceCaps } from "../../core/platform/device/device-caps";
import { noteOutage } from "../../core/platform/network/late-delivery";
import { createSendChatFeature } from "../../features/composer/send/send-chat";
import { createHistoryFeature } from "../../persistence/history/engine/history-feature";
import { createLocalState } from "../../persistence/local-state/local-state";
import { installHistoryCacheAutosave } from "../../persistence/local-state/page-lifecycle";
import { openEarlyGateway } from "../../realtime/connection/early-gateway";
import { createGatewayConnection } from "../../realtime/connection/gateway-connection";
import { handleServerMessage } from "../../realtime/handlers/dispatcher";
import { createLogoutFeature } from "../../realtime/sign-in/logout-feature";
import { testStore } from "../app-store";
import { stubTabSharing } from "../fakes/fake-tabs";
import { PEER_ID, SELF_ID } from "../messages";
import { frameServices } from "../signed-in";
import { simulateServer } from "./simulated-server";

const STORAGE_EVENT_DELAY_MS = 150;
const NETWORK_STEP_MS = 250;
const nothing = () => {};
const never = () => false;

/** The client from `sendChat` down to the socket, without a screen. It signs in as `account.id` whenever it can. */
function startTab(pageId: string, account: { id: string }) {
  const store = testStore();
  // `gateway` is declared further down, because it needs the features that need `send`. The name
  // is looked up at the call, so nothing may send before the connection has been created.
  const send: Send = (frame, tag) => gateway.send(frame, tag);
  // The id is read at each sign-in, from an object that all tabs share. A test that changes
  // `account.id` makes the next sign-in that of another user.
  const signIn = () => void send({ type: "auth", id: account.id, password: "password" });
  const history = createHistoryFeature({
    store,
    send,
    deviceCaps: detectDeviceCaps(),
    reportIncident: never,
    chatHost: document.createElement("div"),
    scrollToBottom: nothing,
    wasCompensatedWithin: never,
  });
  const { savers, outboxFeature, hydration, delivery, onStorageChange } = createLocalState({
    store,
    send,
    catchUp: history.catchUp,
    reportIncident: never,
    keepWhileHidden: (isNeeded) => gateway.keepWhileHidden("texts", isNeeded),
    getComposerText: () => "",
    setComposerText: nothing,
  });
  const { resetAccount } = createLogoutFeature({
    store,
    send,
    announceLogout: nothing,
    endPushSubscription: nothing,
    saves: { flushAll: savers.flushAll },
    resets: { delivery: delivery.onLogout, outbox: outboxFeature.onLogout, history: history.onLogout },
    lateResets: { hydration: hydration.resetLoadedForUser },
  });
  const { sendChat } = createSendChatFeature({
    store,
    send,
    ...savers,
    drainOutbox: outboxFeature.drainOutbox,
    getComposerText: () => "",
    setComposerText: nothing,
    focusComposer: nothing,
    markChatAutoScroll: nothing,
  });
  // The order counts: what follows the spread replaces the stubs of `frameServices`, so the
  // handlers work on this tab's own delivery, history and logout.
  const services = {
    ...frameServices(store, send),
    resetAccount,
    delivery,
    onSessionLost,
    history,
  };

  // Serves both a closed connection and a session that the server has ended, so the two leave the
  // features in the same state.
  function onSessionLost(): void {
    history.onDisconnect();
    delivery.onSocketLost();
    outboxFeature.onDisconnect();
  }

  const { gateway } = createGatewayConnection({
    store,
    earlyGateway: openEarlyGateway("ws://gateway", pageId),
    frameCode: { want: () => handleServerMessage },
    maybeAutoAuthOnConnected: signIn,
    onAuthed: outboxFeature.drainOutbox,
    noteAnswer: nothing,
    handleSignInAnswer: never,
    onDisconnected: onSessionLost,
    sendTracker: delivery,
    onLogoutElsewhere: nothing,
    scheduleSaveOutbox: savers.scheduleSaveOutbox,
    dispatchServerMessage: (frame) => handleServerMessage(frame, store, services),
    handleHistoryResultMessage: history.handleHistoryResultMessage,
    clearPendingHistoryRequests: history.clearPendingRequests,
    handleSearchResultMessage: never,
    handleCallsMessage: never,
    handleFileMessage: never,
  });
  // Subscribed before `connect`, so that hydration hears of the store changes that the sign-in
  // brings.
  store.subscribe(hydration.maybeHydrateLocalState);
  installHistoryCacheAutosave({ store, isHistoryCacheLoadedFor: hydration.isLoadedFor, ...savers });
  gateway.connect();

  /** Ends the page without a chance to save. With nobody signed in, its leftover timers do nothing. */
  function crash(): void {
    // The user goes first, so whatever the closing of the socket sets off already finds nobody
    // signed in.
    store.set({ selfId: null, authed: false });
    gateway.close();
  }

  return {
    store,
    savers,
    outboxFeature,
    history,
    signIn,
    onStorageChange,
    crash,
    close() {
      // Must come before `crash`, which takes the user out of the store and with it the owner of
      // what is to be saved.
      savers.flushAll();
      crash();
    },
    say: (text: string, options?: SendChatOptions) =>
      sendChat({ text, target: { kind: "dm", id: PEER_ID }, ...options }),
    lines: () => Object.values(store.get().conversations).flat(),
  };
}

export type SimulatedTab = ReturnType<typeof startTab>;

/** Tabs that share one storage, one bus and one socket to a simulated server, on fake timers. */
export function simulateBrowser() {
  // Comes before the interval below is started, so that the interval too follows the fake clock.
  vi.useFakeTimers();
  // The clock starts again, so the times of the test before must not be taken for this one's.
  noteOutage();
  const { settle } = stubTabSharing();
  const server = simulateServer();
  const account = { id: SELF_ID };
  const tabs: SimulatedTab[] = [];
  // The value last announced for each storage key. Null stands for a removal that the tabs have
  // heard of, while a key never announced gives undefined, which differs from any stored value.
  const announced = new Map<string, string | null>();
  // The tabs of all tests hear of one document's visibility, and would compete with the next test's.
  onTestFinished(() => tabs.forEach(({ crash }) => void crash()));

  // Storage events come late, and in no fixed order with the bus.
  setInterval(() => {
    // The keys announced before are included to find removals. A key that held "1" and is gone now
    // reads null, which is announced once; in the next round null equals null and the key is
    // skipped. A value changed and put back between two rounds goes unnoticed.
    for (const key of new Set([...announced.keys(), ...Object.keys(localStorage)])) {
      if (announced.get(key) === localStorage.getItem(key)) continue;
      announced.set(key, localStorage.getItem(key));
      // The tab that wrote the value is told too, unlike in a browser, where only the other pages
      // get the event.
      for (const tab of tabs) tab.onStorageChange(key);
    }
  }, STORAGE_EVENT_DELAY_MS);

  /** Lets frames flow until both sides are silent. */
  async function exchange(): Promise<void> {
    // The sum makes both calls run in every round; with `||`, a served frame would keep its answer
    // from being delivered. One text gives 1 + 1 and so another round, and 0 + 0 ends the loop.
    do await settle();
    while (server.serve() + server.deliver() > 0);
  }

  /** Lets time pass on a healthy network. */
  async function run(ms: number): Promise<void> {
    await exchange();
    // The last step may be shorter: 600 ms pass as 250, 250 and 100. Answers move only between
    // steps, so a timer shorter than a step can fire before the answer it waits for.
    for (let left = ms; left > 0; left -= NETWORK_STEP_MS) {
      await vi.advanceTimersByTimeAsync(Math.min(left, NETWORK_STEP_MS));
      await exchange();
    }
  }

  function startNewTab(): SimulatedTab {
    // Tabs stay in the list after a crash, so their number grows and no page id is used twice.
    const tab = startTab(`tab ${tabs.length}`, account);
    tabs.push(tab);
    return tab;
  }

  // Returns once the traffic of the sign-in is over. `startNewTab` returns before any of it has
  // moved, which lets a test step in between.
  async function openTab(): Promise<SimulatedTab> {
    const tab = startNewTab();
    await exchange();
    return tab;
  }

  return { server, account, settle, exchange, run, startNewTab, openTab };
}
