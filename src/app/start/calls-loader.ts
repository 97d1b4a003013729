/*
 * Lets the app start, answer and refuse calls before the calls code has loaded. Frames wait in a
 * hold queue and button presses go through deferred commands, both built on the same lazy module.
 * The store is read when a call is started and again when a held frame is delivered.
 */
import type { ShowToast } from "../../core/appearance/toast-feature";
import { holdCalls } from "../../core/async/held-calls";
import { deferredCommands, type LazyModule } from "../../core/async/lazy-module";
import type { CallMode } from "../../core/model/dialogs/modal-state";
import { isCallMessageType } from "../../core/model/frames/call-frames";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import type { Store } from "../../core/store";
import type { CallsFeature } from "../../features/calls/calls-feature";

interface CallsLoaderOptions {
  store: Store;
  showToast: ShowToast;
  feature: LazyModule<CallsFeature>;
}

/** Stands in for the calls feature. Call frames are held until its code is here. */
export function createCallsLoader({ store, showToast, feature }: CallsLoaderOptions) {
  const commands = deferredCommands(feature);
  const frames = holdCalls(feature);

  // True means the frame is a call frame, even if it is still held, so the caller must not read it
  // as already applied.
  function handleMessage(frame: GatewayMessage): boolean {
    if (!isCallMessageType(frame.type)) return false;
    frames.run((calls) => {
      // The user may have signed out during the wait.
      if (store.get().selfId) calls.handleMessage(frame);
    });
    return true;
  }

  function startCall(mode: CallMode): void {
    if (!feature.peek()) showToast("Подождите…", { kind: "info", timeoutMs: 3000 });
    // The selected chat is read now, so opening another one during the load does not change who is
    // called.
    commands.startCall(mode, store.get().selected);
  }

  const { acceptCall, declineCall, closeCallModal } = commands;
  return { startCall, acceptCall, declineCall, closeCallModal, handleMessage };
}

export type CallsLoader = ReturnType<typeof createCallsLoader>;
