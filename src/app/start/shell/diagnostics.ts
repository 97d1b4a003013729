import type { Gateway } from "../../../realtime/connection/gateway";
import type { AppContext } from "../../app-context";
import { createDebugHudLoader } from "./debug-hud-loader";

/** The monitor swaps the gateway's `send`, so it is given the gateway itself and not its forwarder. */
export function wireDiagnostics({ root, store, layout }: AppContext, gateway: Gateway) {
  const { debugHud, bindDebugMonitor } = createDebugHudLoader({
    mount: root,
    chatHost: layout.chatHost,
    getState: () => store.get(),
  });
  bindDebugMonitor({ store, gateway });
  return { debugHud };
}
