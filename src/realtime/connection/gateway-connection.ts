/*
 * Connects the tab's gateway to the store and to the modules that react to the socket. One
 * listener is built from local handlers and the send tracker's callbacks, then handed to the early
 * gateway, whose gateway is returned to the caller. From then on, frames pass through it to the
 * inbound router, and status and role changes are written to the store.
 */
import { pushDebugEvent } from "../../core/diagnostics/debug-events";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { noteOutage } from "../../core/platform/network/late-delivery";
import { noteServerHeard } from "../../core/platform/network/offline";
import { withConnectionStatus } from "./connection-state";
import type { EarlyGateway, FrameCode } from "./early-gateway";
import type { ConnectionStatus, Gateway, GatewayListener, GatewayRole } from "./gateway";
import { type InboundRoutes, routeInbound } from "./inbound-router";

export interface GatewayConnectionOptions extends InboundRoutes, Pick<GatewayListener, "onLogoutElsewhere"> {
  sendTracker: Pick<GatewayListener, "onSendWritten" | "onSendFailed" | "listUnansweredSends" | "onUnansweredSends">;
  earlyGateway: EarlyGateway;
  frameCode: FrameCode;
  /** Is shown every frame, before anything reacts to it. */
  noteAnswer: (frame: GatewayMessage) => void;
  /** Runs on every status but "connected", so possibly several times in a row. */
  onDisconnected: (status: ConnectionStatus) => void;
  maybeAutoAuthOnConnected: () => void;
}

/** Ties this tab's gateway to the state. */
export function createGatewayConnection(options: GatewayConnectionOptions): { gateway: Gateway } {
  const { store, onLogoutElsewhere, earlyGateway } = options;
  const { onSendWritten, onSendFailed, listUnansweredSends, onUnansweredSends } = options.sendTracker;

  function onRole(role: GatewayRole): void {
    // A "solo" tab counts as leader too, since it holds its own socket.
    const netLeader = role !== "follower";
    if (store.get().netLeader !== netLeader) store.set({ netLeader });
  }

  function onStatus(status: ConnectionStatus): void {
    pushDebugEvent("gateway.status", status);
    // A tab that hands the connection over has not lost it.
    if (store.get().conn === "connected" && status.detail !== "handoff") noteOutage();
    // Has to follow the outage check, which compares against the status from before this change.
    store.set((state) => withConnectionStatus(state, status));
    if (status.conn === "connected") {
      options.maybeAutoAuthOnConnected();
      return;
    }
    // "connecting" comes here as well: renewing an open socket reports "connecting", then
    // "connected", so this runs once before the branch above.
    options.onDisconnected(status);
    options.scheduleSaveOutbox();
  }

  const listener: GatewayListener = {
    onMessage(frame) {
      noteServerHeard();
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
  earlyGateway.handOver(listener, options.frameCode);
  const { gateway } = earlyGateway;
  // `GatewayClient` knows only a `SocketListener`, which has no `onRole`, so its role must be
  // asked for here.
  onRole(gateway.getRole());
  return { gateway };
}
