import { pushDebugEvent } from "../../core/diagnostics/debug-events";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { isNativePlatform } from "../../core/platform/shells/native-shell";
import { withConnectionStatus } from "./connection-state";
import type { ConnectionStatus, Gateway, GatewayListener, GatewayRole } from "./gateway";
import { GatewayClient } from "./gateway-client";
import { type InboundRoutes, routeInbound } from "./inbound-router";
import { MultiTabGateway } from "./multi-tab-gateway";

export interface GatewayConnectionOptions extends InboundRoutes, Pick<GatewayListener, "onLogoutElsewhere"> {
  sendTracker: Pick<GatewayListener, "onSendWritten" | "onSendFailed" | "listUnansweredSends" | "onUnansweredSends">;
  getGatewayUrl: () => string;
  pageId: string;
  /** Is shown every frame, before anything reacts to it. */
  noteAnswer: (frame: GatewayMessage) => void;
  /** Runs on every status but "connected", so possibly several times in a row. */
  onDisconnected: (status: ConnectionStatus) => void;
  maybeAutoAuthOnConnected: () => void;
}

/** Builds this tab's gateway and ties it to the state. Nothing opens until `gateway.connect()`. */
export function createGatewayConnection(options: GatewayConnectionOptions): { gateway: Gateway } {
  const { store, onLogoutElsewhere } = options;
  const { onSendWritten, onSendFailed, listUnansweredSends, onUnansweredSends } = options.sendTracker;

  function onRole(role: GatewayRole): void {
    const netLeader = role !== "follower";
    if (store.get().netLeader !== netLeader) store.set({ netLeader });
  }

  function onStatus(status: ConnectionStatus): void {
    pushDebugEvent("gateway.status", status);
    store.set((state) => withConnectionStatus(state, status));
    if (status.conn === "connected") {
      options.maybeAutoAuthOnConnected();
      return;
    }
    options.onDisconnected(status);
    options.scheduleSaveOutbox();
  }

  const listener: GatewayListener = {
    onMessage(frame) {
      options.noteAnswer(frame);
      routeInbound(frame, options);
    },
    onStatus,
    onRole,
    onSendWritten,
    onSendFailed,
    listUnansweredSends,
    onUnansweredSends,
    onLogoutElsewhere,
  };
  const url = options.getGatewayUrl();
  // The Android shell has no tabs.
  const gateway = isNativePlatform()
    ? new GatewayClient(url, listener)
    : new MultiTabGateway(url, options.pageId, listener);
  onRole(gateway.getRole());
  return { gateway };
}
