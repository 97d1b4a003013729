/*
 * Keeps calls usable before their code has arrived. Call frames go into one queue, which is
 * emptied in one go as soon as the feature is there. The user's commands take another way, through
 * `deferredCommands`, and never enter that queue.
 */
import type { ShowToast } from "../../core/appearance/toast-feature";
import { createDebouncer } from "../../core/async/debounce";
import { deferredCommands, type LazyModule } from "../../core/async/lazy-module";
import type { CallMode } from "../../core/model/dialogs/modal-state";
import { isCallMessageType } from "../../core/model/frames/call-frames";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import type { Store } from "../../core/store";
import type { CallsFeature } from "../../features/calls/calls-feature";

const RETRY_MS = 2000;

interface CallsLoaderOptions {
  store: Store;
  showToast: ShowToast;
  feature: LazyModule<CallsFeature>;
}

/** Stands in for the calls feature. Call frames wait for its code in their order, also through a failed load. */
export function createCallsLoader({ store, showToast, feature }: CallsLoaderOptions) {
  const commands = deferredCommands(feature);
  const waiting: GatewayMessage[] = [];
  const retry = createDebouncer(deliverWaiting, RETRY_MS);

  async function deliverWaiting(): Promise<void> {
    const calls = feature.peek() ?? (await feature.load());
    // Nothing has been taken from `waiting` yet, so after a failed load the frames stay in place
    // for the next attempt.
    if (!calls) return retry.scheduleOnce();
    // Each frame starts a delivery of its own. With three frames waiting on one load, the first
    // delivery to resume takes all three and the others find an empty list, so no frame is handled
    // twice.
    const frames = waiting.splice(0);
    // The user may have signed out during the wait.
    if (store.get().selfId) for (const frame of frames) calls.handleMessage(frame);
  }

  function handleMessage(frame: GatewayMessage): boolean {
    if (!isCallMessageType(frame.type)) return false;
    // Queued before the delivery starts: once the code is loaded, `deliverWaiting` reaches no
    // await and handles the frame before this method returns.
    waiting.push(frame);
    void deliverWaiting();
    return true;
  }

  function startCall(mode: CallMode): void {
    if (!feature.peek()) showToast("Подождите…", { kind: "info", timeoutMs: 3000 });
    commands.startCall(mode);
  }

  const { acceptCall, declineCall, closeCallModal } = commands;
  return { startCall, acceptCall, declineCall, closeCallModal, handleMessage };
}

export type CallsLoader = ReturnType<typeof createCallsLoader>;
