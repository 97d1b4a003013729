import type { Gateway } from "../../../realtime/connection/gateway";
import type { AppContext } from "../../app-context";
import { createDebugHudLoader } from "../../loaders/shell/debug-hud";

/** The monitor swaps the gateway's `send`, so it is given the gateway itself and not its forwarder. */
export function wireDiagnostics({ root, store, layout, provide }: AppContext, gateway: Gateway): void {
  const loader = createDebugHudLoader({ mount: root, chatHost: layout.chatHost, getState: () => store.get() });
  provide("debugHud", loader.debugHud);
  loader.bindDebugMonitor({ store, gateway });
}
