import { lateBound, type Methods, membersOnDemand } from "../core/async/late-bound";
import type { AppLayout } from "../core/layout/app-layout";
import { createMediaQueries } from "../core/layout/media-queries";
import { detectDeviceCaps } from "../core/platform/device/device-caps";
import type { Store } from "../core/store";
import { createOutbound } from "../realtime/connection/outbound";
import type { Features } from "./features";

type LateBoundFeatures = { readonly [Key in keyof Features]: Methods<Features[Key]> };

/**
 * What every wiring file is handed. Features never import each other: `features.historyFeature.requestHistory`
 * is a forwarder that finds its target when called, so areas may refer to each other in any order.
 * Nothing may be called, or sent, while the features are still being built.
 */
export function createAppContext(root: HTMLElement, store: Store, layout: AppLayout) {
  let built: Partial<Features> = {};
  const features = membersOnDemand<LateBoundFeatures>((key) => lateBound(() => built[key as keyof Features], key));

  /** Called once, with what all the areas have built. */
  function provide(all: Features): void {
    built = all;
  }

  // Looked up at every call: the debug monitor swaps the gateway's `send` while it is on.
  const outbound = createOutbound(store, features.gateway.send, () => features.serverFrames.peek()?.lostChanges);

  return {
    root,
    store,
    layout,
    media: createMediaQueries(),
    deviceCaps: detectDeviceCaps(),
    features,
    provide,
    outbound,
    send: outbound.send,
    reportIncident: features.incidentReporter.report,
    showToast: features.toastFeature.showToast,
    markUserActivity: features.userActivity.markUserActivity,
  };
}

export type AppContext = ReturnType<typeof createAppContext>;
