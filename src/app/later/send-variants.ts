/*
 * Creates five composer features from one app context and returns them as a plain object, keeping
 * no state of its own. They all get the same store. What they need from other features is read
 * from `features` while this runs, not at the first use, so those features must be reachable there
 * by then.
 */
import { createComposerHelperMenuFeature } from "../../features/composer/composer-helper-menu";
import { createEditingFeature } from "../../features/composer/editing";
import { createForwardActions } from "../../features/composer/send/forward-actions";
import { createScheduleSubmitFeature } from "../../features/composer/send/schedule-submit";
import { createComposerSendMenuFeature } from "../../features/composer/send/send-menu";
import type { AppContext } from "../app-context";

/** The other uses of the composer: edits, the send button's menu, for later, forwarding, and the menu of what is answered. */
export function wireSendVariants({ store, features, showToast, markUserActivity }: AppContext) {
  const { composerInputStateFeature } = features;
  const { scheduleFocusComposer } = features.composerFocus;
  // Handed on as a bare function, so it gets called without its feature as `this`.
  const getComposerRawText = composerInputStateFeature.getComposerText;
  const { closeModal } = features.closeModalFeature;
  // Spread into the options of both scheduled sending and forwarding, so the two close dialogs,
  // show notices and send through the same functions.
  const dialog = { store, showToast, closeModal, sendChat: features.sendChatFeature.sendChat };
  return {
    editingFeature: createEditingFeature({ store, composerInputStateFeature, scheduleFocusComposer }),
    composerSendMenuFeature: createComposerSendMenuFeature({ store, getComposerRawText, markUserActivity }),
    composerHelperMenuFeature: createComposerHelperMenuFeature({ store, markUserActivity }),
    scheduleSubmitFeature: createScheduleSubmitFeature({
      ...dialog,
      scheduleSaveOutbox: features.savers.scheduleSaveOutbox,
      drainOutbox: features.outboxFeature.drainOutbox,
    }),
    forwardActions: createForwardActions({
      ...dialog,
      prepareMembersChips: features.membersChipsFeature.startDeferredBoot,
    }),
  };
}
