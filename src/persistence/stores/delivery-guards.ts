import type { AppState } from "../../core/model/app-state";
import { isTerminalTransferStatus } from "../../core/model/files";
import type { DeliverySync } from "../../core/model/sync-status";
import { hasPendingOutbox } from "../outbox/outbox-records";

function isSignedInAs(state: AppState, userId: string | null): boolean {
  return state.authed && Boolean(userId) && state.selfId === userId;
}

function holdsData(state: AppState, slice: keyof DeliverySync): boolean {
  const items = slice === "outbox" ? Object.values(state.outbox).flat() : Object.keys(state[slice]);
  return items.length > 0;
}

/** Keeps a slice that is empty only because it has not been loaded yet from overwriting the stored one. */
export function canPersistDeliverySlice(state: AppState, slice: keyof DeliverySync): boolean {
  return isSignedInAs(state, state.selfId) && (state.deliverySync[slice].loaded || holdsData(state, slice));
}

export function needsOutboxReconcile(state: AppState, userId: string): boolean {
  const { loaded, reconcilePending } = state.deliverySync.outbox;
  return isSignedInAs(state, userId) && (reconcilePending || (!loaded && holdsData(state, "outbox")));
}

export function needsFileTransfersReconcile(state: AppState, userId: string): boolean {
  const { loaded, reconcilePending } = state.deliverySync.fileTransfers;
  const hasFinished = state.fileTransfers.some(({ status }) => isTerminalTransferStatus(status));
  return isSignedInAs(state, userId) && (reconcilePending || !loaded || hasFinished);
}

export function canDrainOutbox(state: AppState): boolean {
  return (
    isSignedInAs(state, state.selfId) && state.conn === "connected" && state.netLeader && hasPendingOutbox(state.outbox)
  );
}

/** The service worker must never be handed one user's messages under another user's name. */
export function shouldMirrorOutbox(state: AppState, mirroredUserId: string | null): boolean {
  return isSignedInAs(state, mirroredUserId) && canPersistDeliverySlice(state, "outbox");
}
