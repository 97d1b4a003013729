import type { AppState } from "../core/model/app-state";
import { conversationKey } from "../core/model/chat-target";
import { getSelectedChatKey, getSelectedTarget, isMainPageWithoutModal } from "../core/model/state/selected-chat";
import { convoSig } from "../core/model/state/signatures";
import { hasSameFields } from "../core/records";
import { createChangeDetector } from "../core/same-inputs";
import type { RenderRoot } from "../screen/render-root";
import type { AppContext } from "./app-context";
import { SIGN_IN_CATCH_UP } from "./start/history";

/**
 * Whether only typed text, unread counts and read marks have changed. That is so with every key, and several times with
 * every new message. It shows in few places, and no effect depends on it.
 */
function isSmallChange(before: AppState, after: AppState): boolean {
  const { input, drafts, deliverySync, friends, lastRead } = after;
  const hasChanged = before.input !== input || before.friends !== friends || before.lastRead !== lastRead;
  return hasChanged && hasSameFields({ ...before, input, drafts, deliverySync, friends, lastRead }, after);
}

/** The subscriber that redraws the screen after every state change and then runs the effects of that change. */
export function installStoreRenderLoop(
  { store, media, features }: AppContext,
  { renderApp, renderSmallChange }: Pick<RenderRoot, "renderApp" | "renderSmallChange">,
): void {
  const { historyFeature: history, previewAutoFetchFeature: previews, sidebarOverlayFeature: sidebar } = features;
  const openChatChanged = createChangeDetector();
  let drawn = store.get();
  let wasAuthed = store.get().authed;

  /** A dialog needs the room that a narrow sidebar takes; with no chat open, the sidebar is all there is to see. */
  function syncNarrowSidebar(state: AppState): void {
    if (state.modal && state.modal.kind !== "context_menu") sidebar.closeMobileSidebar();
    if (!isMainPageWithoutModal(state) || state.selected) return;
    if (media.mobileSidebarMq.matches) sidebar.setMobileSidebarOpen(true);
    else if (media.floatingSidebarMq.matches) sidebar.setFloatingSidebarOpen(true);
  }

  function resumeOpenChat(state: AppState): void {
    const target = getSelectedTarget(state);
    if (!target) return;
    history.requestHistory(target, SIGN_IN_CATCH_UP);
    // To a reader further up, the newest messages are still to be shown.
    if (target.kind === "dm" && features.chatBottom.isChatAtEnd(conversationKey(target))) {
      features.readReceiptsFeature.maybeSendMessageRead(target.id);
    }
  }

  /** Lookups that waited for the connection go out as soon as it is back. */
  function drainMemberLookups({ modal, page }: AppState): void {
    const { membersChipsFeature } = features;
    if (modal?.kind === "members_add") {
      membersChipsFeature.renderMembersAddChips();
      membersChipsFeature.drainMembersAddLookups();
    }
    if (page === "group_create" || page === "board_create") membersChipsFeature.drainCreateMembersLookups(page);
  }

  /** Fetches ahead what the user will probably look at next. Each of these leaves at once when nothing is due. */
  function warmUp(state: AppState): void {
    previews.scheduleWarmupCachedPreviews();
    previews.scheduleAutoFetchVisiblePreviews();
    history.scheduleWarmup();
    history.scheduleBackfill();
    history.maybeFillViewport();
    history.maybeAutoRetrySelected();
    if (getSelectedTarget(state)) history.maybeBootstrapPrefetch(state);
  }

  function runEffects(state: AppState): void {
    // Taken first: the effects write the store, and their nested passes must not see the same edges again.
    const signedIn = state.authed && !wasAuthed;
    wasAuthed = state.authed;
    const key = getSelectedChatKey(state);
    const chatChanged = openChatChanged(key, convoSig(state.conversations[key]), state.fileTransfers);

    history.applyPendingAutoScrollAfterRender(state);
    features.chatBottom.scheduleChatJumpVisibility();
    drainMemberLookups(state);
    syncNarrowSidebar(state);
    if (state.pwaUpdateAvailable) features.pwaUpdateFeature.scheduleAutoApplyPwaUpdate();
    if (signedIn) {
      features.readReceiptsFeature.sendWaitingReceipts();
      resumeOpenChat(state);
    }
    if (state.authed && state.selfId) warmUp(state);
    if (!key || !chatChanged) return;
    previews.scheduleAutoFetchVisiblePreviews();
    history.maybeFillViewport();
  }

  store.subscribe(() => {
    // A `maybe` that answers true has made a write whose own pass has already drawn the screen.
    if (features.userLocalStateHydrationFeature.maybeHydrateLocalState()) return;
    if (features.chatSearchSyncFeature.maybeSyncChatSearchState()) return;
    const [before, state] = [drawn, store.get()];
    drawn = state;
    if (isSmallChange(before, state)) {
      renderSmallChange(before, state);
      return features.chatBottom.refreshJumpBadge();
    }
    renderApp(state);
    sidebar.syncNavOverlay();
    if (features.virtualHistoryFeature.maybeClampStartAtTop(state)) return;
    runEffects(state);
  });
}
