/*
 * Puts the composer together in three steps: the text field, then sending, then keys and buttons.
 * Each step provides or uses shared features, and all ways of sending end in one `sendChat`,
 * whether it is reached by key, by the send button or by the publish button.
 */
import { routeButtonClicks } from "../../../core/dom/action-clicks";
import { createComposerFocus } from "../../../features/composer/composer-focus";
import {
  createComposerHelperDraftFeature,
  createComposerHelperMenuFeature,
} from "../../../features/composer/composer-helper";
import {
  createComposerInputStateFeature,
  createComposerViewportAutosize,
} from "../../../features/composer/composer-input";
import { createComposerKeydownFeature } from "../../../features/composer/composer-keys";
import { createEditingFeature } from "../../../features/composer/editing";
import { createComposerInputWrapActions } from "../../../features/composer/input-wrap-actions";
import { createIosInputLock } from "../../../features/composer/ios-input-lock";
import { createSendButtonMenuFeature } from "../../../features/composer/send/send-button-menu";
import { createSendChatFeature } from "../../../features/composer/send/send-chat";
import type { AppContext } from "../../app-context";

/** The composer: its text, its keys and buttons, and sending what it holds. */
export function wireComposer(app: AppContext): void {
  // Ordered by what each step provides: `wireSending` takes the input state and the focus from
  // `wireText`, and `wireControls` takes `sendChat`, the editing and the helper draft from the two
  // before it.
  wireText(app);
  wireSending(app);
  wireControls(app);
}

function wireText({ store, layout, features, provide, markUserActivity }: AppContext): void {
  const { input, inputWrap } = layout;
  const composerInputStateFeature = createComposerInputStateFeature({
    store,
    input,
    inputWrap,
    markUserActivity,
    scheduleBoardEditorPreview: features.boardEditorPreviewFeature.scheduleBoardEditorPreview,
  });
  provide("composerInputStateFeature", composerInputStateFeature).bind();
  createComposerViewportAutosize({ input }).bind();
  createIosInputLock({ input }).bind();

  const { scheduleFocusComposer } = provide("composerFocus", createComposerFocus({ store, input }));
  // Editing gets the instance that was bound above, so that typing and editing go through the same
  // input state.
  provide("editingFeature", createEditingFeature({ store, composerInputStateFeature, scheduleFocusComposer }));
  provide("composerHelperDraftFeature", createComposerHelperDraftFeature({ store }));
}

function wireSending({ store, send, features, provide }: AppContext): void {
  // Board posts take `sendChat` from this feature too, so a change to how it sends reaches
  // scheduled posts as well as the composer.
  provide(
    "sendChatFeature",
    createSendChatFeature({
      store,
      send,
      getComposerText: features.composerInputStateFeature.getComposerText,
      setComposerText: features.composerInputStateFeature.setComposerText,
      focusComposer: features.composerFocus.scheduleFocusComposer,
      markChatAutoScroll: features.historyFeature.markChatAutoScroll,
      flushSaveOutbox: features.savers.flushSaveOutbox,
      drainOutbox: features.outboxFeature.drainOutbox,
    }),
  );
}

function wireControls({ store, layout, features, markUserActivity }: AppContext): void {
  const { sendChat } = features.sendChatFeature;
  const { cancelEditing } = features.editingFeature;
  const { clearComposerHelper } = features.composerHelperDraftFeature;
  // The opener is not provided, as the button table below is what uses it.
  const { openComposerHelperMenu } = createComposerHelperMenuFeature({ store, markUserActivity });

  // The key handler gets the emoji picker's state along with the cancelling functions, since a key
  // press may concern an open picker, an edit or a helper draft.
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
    openSendMenu: features.composerSendMenuFeature.openSendMenu,
  });
  // The send menu binds to the button itself, while clicks are routed from the wrap around it. One
  // press can therefore concern both, which the handler of `composer-send` has to sort out.
  sendButtonMenu.bind(layout.sendBtn);

  routeButtonClicks(layout.inputWrap, {
    "composer-send": (button, event) => {
      // The suppression check stands first because it consumes: it has to run even for a disabled
      // button, or a mark left by the menu could swallow a later click. An enabled button with
      // nothing to suppress sends.
      if (!sendButtonMenu.consumeSuppressedSendClick(event) && !button.disabled) sendChat();
    },
    "board-publish": () => sendChat(),
    ...createComposerInputWrapActions({ cancelEditing, clearComposerHelper, openComposerHelperMenu }),
  });
}
