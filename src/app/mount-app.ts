import { createAppLayout } from "../core/layout/app-layout";
import { createInitialState } from "../core/model/state/initial-state";
import { isIosStandalone } from "../core/platform/device/device-traits";
import { Store } from "../core/store";
import { type AppContext, createAppContext } from "./app-context";
import { finishAppBoot } from "./boot-finisher";
import { wireCalls } from "./wiring/calls";
import { wireConnection } from "./wiring/connection";
import { wireBoardPosts } from "./wiring/conversation/board-posts";
import { wireChat } from "./wiring/conversation/chat";
import { wireChatSearch } from "./wiring/conversation/chat-search";
import { wireComposer } from "./wiring/conversation/composer";
import { wireEmoji } from "./wiring/conversation/emoji";
import { wireHistory } from "./wiring/history";
import { wireLocalState } from "./wiring/local-state";
import { wireFiles } from "./wiring/media/files";
import { wireViewer } from "./wiring/media/viewer";
import { wireDialogs } from "./wiring/navigation/dialogs";
import { wireMenus } from "./wiring/navigation/menus";
import { wireNavigation } from "./wiring/navigation/navigation";
import { wireSidebar } from "./wiring/navigation/sidebar";
import { wirePage } from "./wiring/page";
import { wireRooms } from "./wiring/rooms";
import { wireDiagnostics } from "./wiring/shell/diagnostics";
import { wireInstalledApp } from "./wiring/shell/installed-app";
import { wireUpdates } from "./wiring/shell/updates";

/** Builds the store, the frame and every feature, area by area, then draws the first screen and connects. */
export function mountApp(root: HTMLElement): void {
  const store = new Store(createInitialState());
  const layout = createAppLayout(root, { iosStandalone: isIosStandalone() });
  const app = createAppContext(root, store, layout);

  const page = { ...wirePage(app), ...wireLocalState(app), ...wireHistory(app) };
  const connection = wireConnection(app);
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

  finishAppBoot(app);
  fetchWhatFollows(app);
}

/** Code that the first screen does without, but the next one needs. */
function fetchWhatFollows({ features }: AppContext): void {
  features.openChat.preload();
  features.fileRuntime.start();
  features.pwaFeatures.startDeferredBoot();
}
