/*
 * Connects the message box to the store, the keyboard, the buttons and the sending code. The text
 * and sending features are built first and returned for the rest of the app, while the controls
 * are only bound and return nothing. Clicks and keys end in the same sendChat, but clicks first
 * pass a guard against double clicks.
 */
import { routeButtonClicks } from "../../../core/dom/action-clicks";
import { closestToTarget } from "../../../core/dom/event-target";
import { DOUBLE_CLICK_MS } from "../../../core/dom/gestures/double-click";
import { createComposerFocus } from "../../../features/composer/composer-focus";
import { createComposerHelperDraftFeature } from "../../../features/composer/composer-helper";
import {
  createComposerInputStateFeature,
  createComposerViewportAutosize,
} from "../../../features/composer/composer-input";
import { createComposerKeydownFeature } from "../../../features/composer/composer-keys";
import { createComposerInputWrapActions } from "../../../features/composer/input-wrap-actions";
import { createIosInputLock } from "../../../features/composer/ios-input-lock";
import { createSendButtonMenuFeature } from "../../../features/composer/send/send-button-menu";
import { createSendChatFeature } from "../../../features/composer/send/send-chat";
import type { AppContext } from "../../app-context";
import { openChatCommands } from "../../open-chat-commands";

/** The composer: its text, its keys and buttons, and sending what it holds. */
export function wireComposer(app: AppContext) {
  const features = { ...wireText(app), ...wireSending(app) };
  wireControls(app);
  return features;
}

function wireText({ store, layout, features, markUserActivity }: AppContext) {
  const { input, inputWrap } = layout;
  const composerInputStateFeature = createComposerInputStateFeature({
    store,
    input,
    inputWrap,
    markUserActivity,
    // Before a chat has been drawn there is no preview to renew.
    scheduleBoardEditorPreview: () => features.openChat.peek()?.boardEditorPreviewFeature.scheduleBoardEditorPreview(),
  });
  composerInputStateFeature.bind();
  createComposerViewportAutosize({ input }).bind();
  createIosInputLock({ input }).bind();

  return {
    composerInputStateFeature,
    composerFocus: createComposerFocus({ store, input }),
    composerHelperDraftFeature: createComposerHelperDraftFeature({ store }),
  };
}

function wireSending({ store, send, features }: AppContext) {
  return {
    sendChatFeature: createSendChatFeature({
      store,
      send,
      getComposerText: features.composerInputStateFeature.getComposerText,
      setComposerText: features.composerInputStateFeature.setComposerText,
      focusComposer: features.composerFocus.scheduleFocusComposer,
      markChatAutoScroll: features.historyFeature.markChatAutoScroll,
      flushSaveOutbox: features.savers.flushSaveOutbox,
      drainOutbox: features.outboxFeature.drainOutbox,
    }),
  };
}

function wireControls(app: AppContext): void {
  const { store, layout, features } = app;
  const { sendChat } = features.sendChatFeature;
  const { cancelEditing } = openChatCommands(app, "editingFeature");
  const { clearComposerHelper } = features.composerHelperDraftFeature;
  const { openComposerHelperMenu } = openChatCommands(app, "composerHelperMenuFeature");

  // The keyboard gets sendChat directly, so a key press right after saving an edit is not dropped
  // by the double click guard below.
  createComposerKeydownFeature({
    store,
    input: layout.input,
    sendChat,
    cancelEditing,
    clearComposerHelper,
    isEmojiPopoverOpen: features.emojiPopoverFeature.isOpen,
    closeEmojiPopover: features.emojiPopoverFeature.close,
  }).bind();

  const sendButtonMenu = createSendButtonMenuFeature({
    store,
    // The menu belongs to the open chat's code, so the request waits for that load and keeps the
    // coordinates it was made with.
    openSendMenu: (x, y) =>
      features.openChat.whenLoaded(({ composerSendMenuFeature }) => composerSendMenuFeature.openSendMenu(x, y)),
  });
  sendButtonMenu.bind(layout.sendBtn);

  // Minus infinity makes the first difference infinite, so no click is dropped before an edit has
  // been saved.
  let editSavedAt = Number.NEGATIVE_INFINITY;
  /** The second half of a double click that saves an edit must not send the draft that takes its place. */
  function sendByClick({ timeStamp }: MouseEvent): void {
    // With a limit of 300 ms, say, an edit saved at 1000 drops a click at 1120 and lets one at
    // 1400 through. A dropped click does not move editSavedAt, so the quiet time is not extended.
    if (timeStamp - editSavedAt < DOUBLE_CLICK_MS) return;
    // Read before sendChat, because sending an edit can end the editing state that is tested here.
    if (store.get().editing) editSavedAt = timeStamp;
    sendChat();
  }

  // A tap on a button that has nothing to do yet would close a phone's keyboard.
  layout.inputWrap.addEventListener("pointerdown", (event) => {
    if (closestToTarget(event, "button:disabled")) event.preventDefault();
  });
  routeButtonClicks(layout.inputWrap, {
    "composer-send": (button, event) => {
      // The suppression is asked about first, so a pending one is consumed even when the button is
      // disabled.
      if (!sendButtonMenu.consumeSuppressedSendClick(event) && !button.disabled) sendByClick(event);
    },
    "board-publish": (_, event) => sendByClick(event),
    ...createComposerInputWrapActions({ cancelEditing, clearComposerHelper, openComposerHelperMenu }),
  });
}
