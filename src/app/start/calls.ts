import { scheduleIdle } from "../../core/async/idle";
import { lazyModule } from "../../core/async/lazy-module";
import { getMeetBaseUrl } from "../../core/platform/network/endpoints";
import type { AppContext } from "../app-context";
import { createCallsLoader } from "./calls-loader";

/** Placing and answering calls. Their window is one of the screen's dialogs. */
export function wireCalls({ store, send, showToast, features }: AppContext) {
  // A failed load starts no recovery reload, which would lose the call that is ringing.
  const feature = lazyModule(async () => {
    const { createCallsFeature } = await import("../../features/calls/calls-feature");
    const { tabNotifier, gateway } = features;
    const keepWhileHidden = (isNeeded: boolean) => gateway.keepWhileHidden("call", isNeeded);
    return createCallsFeature({ store, send, showToast, tabNotifier, keepWhileHidden });
  });
  if (getMeetBaseUrl()) scheduleIdle(feature.preload);
  return { callsFeature: createCallsLoader({ store, showToast, feature }) };
}
