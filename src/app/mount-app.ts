import { createAppLayout } from "../core/layout/app-layout";
import { createInitialState } from "../core/model/state/initial-state";
import { isIosStandalone } from "../core/platform/device/device-traits";
import { Store } from "../core/store";
import { createAppContext } from "./app-context";
import { finishAppBoot } from "./boot-finisher";
import { wireAttachments } from "./wiring/attachments";
import { wireAvatars } from "./wiring/avatars";
import { wireBoardEditor } from "./wiring/board-editor";
import { wireCalls } from "./wiring/calls";
import { wireChat } from "./wiring/chat";
import { wireChatActions } from "./wiring/chat-actions";
import { wireChatSearch } from "./wiring/chat-search";
import { wireComposer } from "./wiring/composer";
import { wireConnection } from "./wiring/connection";
import { wireDiagnostics } from "./wiring/diagnostics";
import { wireDialogs } from "./wiring/dialogs";
import { wireEmoji } from "./wiring/emoji";
import { wireFiles } from "./wiring/files";
import { wireHistory } from "./wiring/history";
import { wireInstalledApp } from "./wiring/installed-app";
import { wireLocalState } from "./wiring/local-state";
import { wireMenus } from "./wiring/menus";
import { wireNavigation } from "./wiring/navigation";
import { wirePage } from "./wiring/page";
import { wireRooms } from "./wiring/rooms";
import { wireSidebar } from "./wiring/sidebar";
import { wireUpdates } from "./wiring/updates";
import { wireViewer } from "./wiring/viewer";

/** Builds the store, the frame and every feature, area by area, then draws the first screen and connects. */
export function mountApp(root: HTMLElement): void {
  const store = new Store(createInitialState());
  const app = createAppContext(store, createAppLayout(root, { iosStandalone: isIosStandalone() }));

  wirePage(app);
  wireLocalState(app);
  wireHistory(app);
  wireFiles(app);
  wireViewer(app);
  wireChat(app);
  wireChatSearch(app);
  wireChatActions(app);
  const gateway = wireConnection(app);
  wireDiagnostics(app, root, gateway);
  wireInstalledApp(app);
  wireUpdates(app);
  wireAvatars(app);
  wireSidebar(app);
  wireNavigation(app);
  wireComposer(app);
  wireAttachments(app);
  wireEmoji(app);
  wireDialogs(app);
  wireRooms(app);
  wireCalls(app);
  wireBoardEditor(app);
  wireMenus(app);

  finishAppBoot(app, root);
  app.features.chatRenderer.preload();
  app.features.fileRuntime.start();
  app.features.pwaFeatures.startDeferredBoot();
}
