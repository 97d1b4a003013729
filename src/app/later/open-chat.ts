/*
 * Assembles the open chat in one call: scrolling, click and gesture handling, the ways of sending,
 * the board editor, attachments and the renderer. The parts talk through the shared store and the
 * features table, and the result becomes the set that other areas reach lazily. Listeners are
 * installed before the renderer is built, so the first drawn message already finds them.
 */
import { createAuxMounts } from "../../chat/bars/aux-mounts";
import { installMessageGestures } from "../../chat/gestures/message-gestures";
import { createChatScrollFeature } from "../../chat/host/chat-scroll";
import { type ChatRenderer, createChatRenderer } from "../../chat/render-chat";
import { preloadChatSurfaces } from "../../chat/surfaces";
import { scheduleIdle } from "../../core/async/idle";
import { ignoreAutomaticShift } from "../../core/dom/automatic-shift";
import { keepUndoInPlace } from "../../core/dom/fields/undo-in-place";
import { ignoreStrayClicks } from "../../core/dom/gestures/stray-clicks";
import type { VirtualLimits } from "../../persistence/history/virtual-window";
import { preloadPages } from "../../screen/regions/page-loaders";
import type { AppContext } from "../app-context";
import type { OpenChatFeatures } from "../features";
import { wireAttachments } from "./attachments";
import { wireBoardEditor } from "./board-editor";
import { wireChatClicks } from "./chat-clicks";
import { wireSendVariants } from "./send-variants";

/** What nobody can see or press before a chat is drawn. It is fetched after the first screen, in one piece. */
export function wireOpenChat(app: AppContext, limits: VirtualLimits): OpenChatFeatures {
  // Depends only on features that exist from the start, so it can run before anything of the open
  // chat is made.
  wireScrolling(app);
  keepUndoInPlace();
  ignoreStrayClicks();
  ignoreAutomaticShift();
  // Has to come before the gestures, which take its click guard and its selection.
  const chatClicks = wireChatClicks(app);
  installGestures(app, chatClicks);
  // Only now, or a slow connection would bring the chat later.
  scheduleIdle(preloadPages);
  // The spread sets have different keys, and the declared return type checks that together they
  // are complete. The renderer is built last, when the handlers above are in place.
  return {
    ...chatClicks,
    ...wireSendVariants(app),
    ...wireBoardEditor(app),
    ...wireAttachments(app),
    chatRenderer: buildRenderer(app, limits),
  };
}

/**
 * Gives the scroll feature everything that follows a change of position: read marks, the jump
 * button, the drawn window, older history and previews.
 */
function wireScrolling({ store, layout, features }: AppContext): void {
  const { historyFeature, readReceiptsFeature: receipts } = features;
  createChatScrollFeature({
    store,
    layout,
    recordRoomLastReadEntry: receipts.recordRoomLastReadEntry,
    maybeSendMessageRead: receipts.maybeSendMessageRead,
    scheduleChatJumpVisibility: features.chatBottom.scheduleChatJumpVisibility,
    maybeUpdateVirtualWindow: features.virtualHistoryFeature.maybeUpdateVirtualWindow,
    maybeAutoLoadMoreHistory: historyFeature.maybeAutoLoadMoreOnScroll,
    maybeAutoFillHistoryViewport: historyFeature.maybeFillViewport,
    scheduleAutoFetchVisiblePreviews: features.previewAutoFetchFeature.scheduleAutoFetchVisiblePreviews,
  }).install();
}

/**
 * Names just the two parts that gestures need, so the function can be called before the full set
 * exists.
 */
type GestureParts = Pick<OpenChatFeatures, "chatClickGuard" | "chatSelectionFeature">;

/** Before the first line is drawn, or a press on it could come too early. */
function installGestures({ store, layout, media, features }: AppContext, chatClicks: GestureParts): void {
  // The same guard and selection that the click feature uses, so a gesture and the click that
  // follows it are judged with shared state.
  installMessageGestures({
    store,
    layout,
    coarsePointerMq: media.coarsePointerMq,
    clickGuard: chatClicks.chatClickGuard,
    selection: chatClicks.chatSelectionFeature,
    scheduleFocusComposer: features.composerFocus.scheduleFocusComposer,
    setMsgContextSelection: features.contextMenuFeature.setMsgContextSelection,
    openContextMenu: features.contextMenuFeature.openContextMenu,
  });
}

function buildRenderer({ store, layout }: AppContext, limits: VirtualLimits): ChatRenderer {
  // The import sits inside a function, so creating the mounts fetches nothing; the code is
  // requested when the surface is first loaded.
  const auxMounts = createAuxMounts(async () => (await import("../../chat/bars/aux-surface")).createChatAuxSurface());
  // Fetched ahead of their first use, so that no placeholder flashes and shifts the lines.
  const preloadSurfaces = () => void Promise.all([preloadChatSurfaces(), auxMounts.loadChatAuxSurface()]);
  // Waits for two things in turn: `authed` becoming true, then an idle moment. Before sign-in this
  // fetches no surfaces, and afterwards it does not compete with more urgent work.
  store.once(
    (state) => state.authed,
    () => scheduleIdle(preloadSurfaces),
  );
  // Must be the same `auxMounts` that the preload above fills, or the renderer would still have to
  // wait for its own load.
  return createChatRenderer({ layout, limits, auxMounts });
}
