/** The opt-in recorder that shows support what a client did. */
import { createListenerSet } from "../../../core/dom/listener-set";
import type { Store } from "../../../core/store";
import type { DebugHud } from "../debug-hud";
import { createEventRing, type EventRing } from "../event-ring";
import { createDebugPanel } from "../reports/debug-panel";
import { buildReport, type DebugReport } from "../reports/debug-report";
import { createPanelActions } from "../reports/panel-actions";
import { readDebugReportConfig } from "../reports/upload-config";
import { createDebugUploads } from "../reports/uploads";
import type { HookContext } from "./hook-context";
import { hookIncomingFrames, patchFetchForDebug, patchGatewaySendForDebug, type WatchedGateway } from "./network-hooks";
import { installDebugDomListeners } from "./page-listeners";
import { watchStoreForDebug } from "./state-watch";

export interface DebugMonitorOptions {
  store: Store;
  /** The gateway itself, not a forwarder: its `send` is swapped while the monitor is on. */
  gateway: WatchedGateway;
  mount: HTMLElement;
  chatHost: HTMLElement;
  debugHud: Pick<DebugHud, "isEnabled" | "log">;
}

/** What is published for other modules, and for support in the browser's console. */
interface DebugMonitor extends Pick<EventRing, "push" | "pushError" | "dump" | "clear"> {
  buildReport: () => Promise<DebugReport>;
}

export function installDebugMonitorFeature({ store, gateway, mount, chatHost, debugHud }: DebugMonitorOptions) {
  const config = readDebugReportConfig();
  const logToHud = debugHud.log;
  const ring = createEventRing((event) => uploads.queueEvent(event));
  const { push, pushError, dump } = ring;
  const { mountDebugPanel, refreshDebugPanel: refreshPanel } = createDebugPanel(mount, ring);
  const uploads = createDebugUploads({ config, store, ring, refreshPanel });
  const actions = createPanelActions({ store, chatHost, ring, uploads, logToHud });
  const hooks = createListenerSet(installHooks);

  let recordedUser: string | null = null;
  const stopWatchingUser = store.subscribe(forgetLeavingUser);

  function clear(): void {
    ring.clear();
    logToHud("debugMonitor.clear");
    refreshPanel();
  }

  /** The next user's report must not hold texts and file names of the one who has left. */
  function forgetLeavingUser(): void {
    const { selfId } = store.get();
    if (recordedUser && recordedUser !== selfId) {
      ring.clear();
      uploads.dropQueue();
      refreshPanel();
    }
    recordedUser = selfId;
  }

  function recordStart(): void {
    const at = new Date().toISOString();
    const { page, conn, authed } = store.get();
    push("debug.enabled", { at, reportUrl: config.endpoint ? "set" : null });
    push("debug.boot", { at, page, conn, authed });
    void uploads.uploadDebugReport("debug_enabled");
  }

  function recordStop(): void {
    push("debug.disabled", { at: new Date().toISOString() });
    uploads.cancelReportUpload();
  }

  function installHooks(signal: AbortSignal): void {
    const requestReport = uploads.scheduleDebugReportUpload;
    const context: HookContext = { push, pushError, signal, logToHud, refreshPanel, requestReport };
    recordStart();
    signal.addEventListener("abort", recordStop);
    mountDebugPanel({ ...actions, Clear: clear }, signal);
    patchFetchForDebug(context);
    patchGatewaySendForDebug(gateway, context);
    hookIncomingFrames(context);
    installDebugDomListeners(context);
    watchStoreForDebug(store, context);
    logToHud("debugMonitor enabled");
    refreshPanel();
  }

  /** Switches the hooks and the panel. What other modules push is recorded either way. */
  function setDebugMonitorEnabled(on: boolean): void {
    if (on) hooks.installEventListeners();
    else hooks.dispose();
  }

  function dispose(): void {
    hooks.dispose();
    stopWatchingUser();
    uploads.cancelReportUpload();
    Reflect.deleteProperty(globalThis, "__tolvira_debug_monitor");
  }

  const monitor: DebugMonitor = { push, pushError, dump, clear, buildReport: () => buildReport(store.get(), ring) };
  globalThis.__tolvira_debug_monitor = monitor;
  setDebugMonitorEnabled(debugHud.isEnabled());
  return { monitor, setDebugMonitorEnabled, dispose };
}
