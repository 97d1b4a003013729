/*
 * Builds the gateway connection and routes what it hears to sign-in, history, files, calls,
 * delivery and the lazily loaded server frames code. After a sign-in the selected chat is caught
 * up and the outbox drained; after a disconnect the features that had work under way are told. The
 * time of the last answer is shared between the answer and disconnect handlers. Logout is wired
 * here too, as a set of callbacks.
 */
import { deferredCommands } from "../../core/async/lazy-module";
import { getSelectedTarget } from "../../core/model/state/selected-chat";
import { recoverableModule } from "../../core/platform/updates/lazy-import-recovery";
import { onChatPrefsDisconnect } from "../../features/navigation/sidebar/chat-prefs";
import type { EarlyGateway } from "../../realtime/connection/early-gateway";
import type { ConnectionStatus } from "../../realtime/connection/gateway";
import { createGatewayConnection } from "../../realtime/connection/gateway-connection";
import { createIncidentReporter } from "../../realtime/incidents/incident-reporter";
import { installAudioUnlock } from "../../realtime/notifier/audio-output";
import { getLazyTabNotifier } from "../../realtime/notifier/lazy-tab-notifier";
import { createAuthFeature } from "../../realtime/sign-in/auth-feature";
import { createLogoutFeature } from "../../realtime/sign-in/logout-feature";
import type { AppContext } from "../app-context";
import { SIGN_IN_CATCH_UP } from "./history";

/** The socket, who hears its frames, and the session that runs over it. */
export function wireConnection(app: AppContext, earlyGateway: EarlyGateway) {
  const { store, send } = app;
  installAudioUnlock();
  return {
    tabNotifier: getLazyTabNotifier(),
    incidentReporter: createIncidentReporter({ store, send }),
    authFeature: createAuthFeature({ store, send }),
    logoutFeature: buildLogout(app),
    ...buildGateway(app, earlyGateway),
  };
}

function buildGateway(app: AppContext, earlyGateway: EarlyGateway) {
  const { store, outbound, features } = app;
  // onSessionLost is handed to this code as well, so it can reset the session's state without a
  // socket closing.
  const serverFrames = recoverableModule("server_frames", async () =>
    (await import("../later/server-frames")).wireServerFrames(app, onSessionLost),
  );
  let heardAt = 0;

  // The file cache policy needs a user id and the history request a selected chat; the outbox is
  // drained whichever is missing.
  function onAuthed(): void {
    const state = store.get();
    if (state.selfId) features.autoDownloadCachePolicyFeature.enforceFileCachePolicy(state.selfId);
    const target = getSelectedTarget(state);
    if (target) features.historyFeature.requestHistory(target, SIGN_IN_CATCH_UP);
    features.outboxFeature.drainOutbox();
  }

  // Holds only what a lost session and a closed socket have in common. Sign-in and chat
  // preferences are told in onDisconnected alone.
  function onSessionLost(): void {
    outbound.onSessionLost();
    features.historyFeature.onDisconnect();
    features.readReceiptsFeature.onDisconnect();
    features.delivery.onSocketLost();
    features.outboxFeature.onDisconnect();
  }

  // With the last answer at 5000 and a drop at 9000, chat preferences get 5000, the last moment
  // the server was known to be there. A handoff passes infinity instead, which no time can exceed.
  function onDisconnected({ detail }: ConnectionStatus): void {
    features.authFeature.onDisconnected();
    onSessionLost();
    // A tab that hands the connection over closes it in order, and nothing is lost.
    onChatPrefsDisconnect(store, detail === "handoff" ? Number.POSITIVE_INFINITY : heardAt);
  }

  const { gateway } = createGatewayConnection({
    store,
    earlyGateway,
    // Moves heardAt forward, then asks outbound whether the answer refuses something. Only a
    // refusal is taken back, and that waits for the server frames code.
    noteAnswer(frame) {
      heardAt = Date.now();
      const refused = outbound.noteAnswer(frame);
      if (refused) serverFrames.whenLoaded(({ takeBack }) => takeBack(refused));
    },
    handleSignInAnswer: features.authFeature.handleSignInAnswer,
    onAuthed,
    onDisconnected,
    maybeAutoAuthOnConnected: features.authFeature.maybeAutoAuthOnConnected,
    onLogoutElsewhere: features.logoutFeature.onLogoutElsewhere,
    frameCode: serverFrames,
    dispatchServerMessage: (frame) => serverFrames.whenLoaded(({ applyFrame }) => applyFrame(frame)),
    handleSearchResultMessage: features.membersChipsFeature.handleSearchResultMessage,
    // lostChanges sees the result before the history feature takes it in, and is passed over while
    // the server frames code is absent. Media is prefetched only after history has handled the
    // frame.
    handleHistoryResultMessage(frame) {
      serverFrames.peek()?.lostChanges.onHistory(frame);
      features.historyFeature.handleHistoryResultMessage(frame);
      features.fileRuntime.prefetchHistoryMedia(frame);
    },
    clearPendingHistoryRequests: features.historyFeature.clearPendingRequests,
    handleCallsMessage: features.callsFeature.handleMessage,
    // An offer result goes to delivery and then still to the file runtime, whose return value says
    // whether the frame was a file frame.
    handleFileMessage(frame) {
      if (frame.type === "file_offer_result") features.delivery.onFileOfferResult(frame);
      return features.fileRuntime.handleFileMessage(frame);
    },
    scheduleSaveOutbox: features.savers.scheduleSaveOutbox,
    sendTracker: features.delivery,
  });
  return { gateway, serverFrames, boardPostFeature: deferredCommands(serverFrames) };
}

function buildLogout({ store, send, outbound, features }: AppContext) {
  return createLogoutFeature({
    store,
    send,
    announceLogout: features.gateway.announceLogout,
    endPushSubscription: features.pwaFeatures.endPushSubscription,
    saves: {
      // The last keystrokes may not have reached the draft yet.
      commitInputUpdate: features.composerInputStateFeature.commitInputUpdate,
      // Uses peek, so logging out does not fetch the open chat's code just to return texts that it
      // cannot have borrowed yet.
      returnBorrowedTexts: () => features.openChat.peek()?.fileSendModalFeature.returnBorrowedTexts(),
      flushAll: features.savers.flushAll,
    },
    resets: {
      clearToast: features.toastFeature.clearToast,
      onAuthLogout: features.authFeature.onLogout,
      forgetRequests: outbound.onLogout,
      onDeliveryLogout: features.delivery.onLogout,
      onOutboxLogout: features.outboxFeature.onLogout,
      clearReadReceiptTimes: features.readReceiptsFeature.onLogout,
      onPwaPushLogout: features.pwaFeatures.onLogout,
      resetFiles: features.fileRuntime.reset,
      // The steps above may write to the store, which draws the open chat. Had its history been forgotten by then, it
      // would be asked for again, and the refusal would stand on the farewell page.
      onHistoryLogout: features.historyFeature.onLogout,
    },
    lateResets: {
      resetLoadedForUser: features.userLocalStateHydrationFeature.resetLoadedForUser,
      resetInput: () => features.composerInputStateFeature.setComposerText(""),
    },
  });
}
