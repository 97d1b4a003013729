import { scheduleIdle } from "../core/async/idle";
import { createAppLayout } from "../core/layout/app-layout";
import { createInitialState } from "../core/model/state/initial-state";
import { isIosStandalone } from "../core/platform/device/device-traits";
import { Store } from "../core/store";
import { keepDialogsInPlace } from "../features/navigation/dialog-places";
import type { EarlyGateway } from "../realtime/connection/early-gateway";
import { getLazyTabNotifier } from "../realtime/notifier/lazy-tab-notifier";
import type { RenderRoot } from "../screen/render-root";
import { type AppContext, createAppContext } from "./app-context";
import { finishAppBoot } from "./boot-finisher";
import { wireCalls } from "./start/calls";
import { wireBoardPosts } from "./start/chat/board-posts";
import { wireChat } from "./start/chat/chat";
import { wireChatSearch } from "./start/chat/chat-search";
import { wireComposer } from "./start/chat/composer";
import { wireEmoji } from "./start/chat/emoji";
import { wireConnection } from "./start/connection";
import { wireFiles } from "./start/files/files";
import { wireViewer } from "./start/files/viewer";
import { wireHistory } from "./start/history";
import { wireLocalState } from "./start/local-state";
import { wireDialogs } from "./start/navigation/dialogs";
import { wireMenus } from "./start/navigation/menus";
import { wireNavigation } from "./start/navigation/navigation";
import { wireSidebar } from "./start/navigation/sidebar";
import { wirePage } from "./start/page";
import { wireRooms } from "./start/rooms";
import { wireDiagnostics } from "./start/shell/diagnostics";
import { wireInstalledApp } from "./start/shell/installed-app";
import { wireUpdates } from "./start/shell/updates";

/** Builds the store, the frame and every feature, area by area, then draws the first screen and connects. */
export function mountApp(root: HTMLElement, earlyGateway: EarlyGateway): void {
  const store = new Store(createInitialState());
  keepDialogsInPlace(store);
  const layout = createAppLayout(root, { iosStandalone: isIosStandalone() });
  const app = createAppContext(root, store, layout);

  const page = { ...wirePage(app), ...wireLocalState(app), ...wireHistory(app) };
  const connection = wireConnection(app, earlyGateway);
  app.provide({
    ...page,
    ...connection,
    ...wireDiagnostics(app, connection.gateway),

    // The open conversation
    ...wireChat(app),
    ...wireChatSearch(app),
    ...wireComposer(app),
    ...wireEmoji(app),
    ...wireBoardPosts(app),

    // Files
    ...wireFiles(app),
    ...wireViewer(app),

    // Getting about
    ...wireSidebar(app),
    ...wireNavigation(app),
    ...wireDialogs(app),
    ...wireMenus(app),

    // Rooms, calls and the installed app
    ...wireRooms(app),
    ...wireCalls(app),
    ...wireInstalledApp(app),
    ...wireUpdates(app),
  });

  const screen = finishAppBoot(app);
  // The other tabs alert for as long as they don't know that the user is looking at this one.
  getLazyTabNotifier().install();
  app.features.pwaFeatures.startDeferredBoot();
  // Not before the sign-in form has been drawn, which comes with the connection.
  store.once(
    ({ conn }) => conn === "connected",
    () => scheduleIdle(() => fetchWhatFollows(app, screen)),
  );
}

/** Code that the first screen does without, but the next one needs. */
function fetchWhatFollows({ features }: AppContext, screen: RenderRoot): void {
  screen.fetchSidebar();
  features.openChat.preload();
  features.fileRuntime.start();
}
