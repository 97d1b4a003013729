/*
 * Decides from the app state alone whether the outbox or the file transfers need a reconcile, and
 * whether this tab may send or mirror the outbox.
 */
import type { AppState } from "../../core/model/app-state";
import { isTerminalTransferStatus } from "../../core/model/files";
import { hasPendingOutbox } from "../outbox/outbox-records";

/**
 * An empty or null id never counts as signed in, even if selfId holds the same value.
 */
function isSignedInAs(state: AppState, userId: string | null): boolean {
  return state.authed && Boolean(userId) && state.selfId === userId;
}

export function needsOutboxReconcile(state: AppState, userId: string): boolean {
  const { loaded, reconcilePending } = state.deliverySync.outbox;
  return isSignedInAs(state, userId) && (reconcilePending || (!loaded && Object.keys(state.outbox).length > 0));
}

export function needsFileTransfersReconcile(state: AppState, userId: string): boolean {
  const { loaded, reconcilePending } = state.deliverySync.fileTransfers;
  // A finished transfer in the list asks for a reconcile even after loading, and an empty list
  // that is not loaded does too, unlike an empty outbox.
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
  // Without the null test, a null selfId would match a null mirroredUserId.
  return mirroredUserId !== null && state.selfId === mirroredUserId;
}
