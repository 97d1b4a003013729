// The page's entry. It stays small: the app follows as a module of its own, after the boot watchdog is listening.
import { applySkin, loadStoredSkin } from "../core/appearance/skin";
import { sleep } from "../core/async/sleep";
import { getPageId } from "../core/platform/identity/client-ids";
import { getGatewayUrl } from "../core/platform/network/endpoints";
import { openEarlyGateway } from "../realtime/connection/early-gateway";

applySkin(loadStoredSkin());
const earlyGateway = openEarlyGateway(getGatewayUrl(), getPageId());
const { startApp } = await import("./start-app").catch((error: unknown) => {
  // A page without the app must not keep the connection from the other tabs.
  earlyGateway.gateway.close();
  throw error;
});
// The browser hands the tabs' lock over in a turn of its own. So the socket opens while the app is being built.
await sleep(0);
startApp(earlyGateway);
