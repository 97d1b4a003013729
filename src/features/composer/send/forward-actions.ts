/*
 * Takes messages from the file viewer or the chat selection to the picker of targets, and then
 * sends them. Messages become helper drafts, which wait in the `forward_select` dialog until
 * `sendForwardToTargets` reads them back from there. That step applies the privacy choices, checks
 * all texts and only then sends. An open edit blocks the way into the picker, and the dialog
 * closes only if at least one send is accepted.
 */
import { resolveChatSelection } from "../../../chat/selection/selectable";
import type { ShowToast } from "../../../core/appearance/toast-feature";
import { normalizeLineBreaks } from "../../../core/format/input/form-text";
import { formatRefPreview } from "../../../core/format/message-preview";
import { requireSignedIn } from "../../../core/guards";
import { uniqueBy } from "../../../core/lists";
import type { ForwardChoices } from "../../../core/model/app-actions";
import { type ChatTarget, conversationKey } from "../../../core/model/chat-target";
import type { HelperDraft, SendChat } from "../../../core/model/composer";
import { getForwardDrafts } from "../../../core/model/dialogs/forward-drafts";
import { findLengthProblem } from "../../../core/model/message";
import { withDialog, withDialogChanged, withoutDialog } from "../../../core/model/state/dialogs";
import { buildHelperDraft } from "../../../core/model/state/helper-draft";
import type { Store } from "../../../core/store";
import { locateViewedMessage } from "../../../files/viewer/viewed-message";
import { FINISH_EDITING_FIRST } from "./send-menu";

interface ForwardOptions {
  store: Store;
  showToast: ShowToast;
  closeModal: () => void;
  sendChat: SendChat;
  /** The picker searches the directory through the member chips, which load on demand. */
  prepareMembersChips: () => void;
}

/** The draft without what the user wants to hide. */
function applyPrivacyChoices(draft: HelperDraft, { showSender, showCaption }: ForwardChoices): HelperDraft {
  const { from, text, attachment } = draft;
  // Only text beside a file counts as a caption; the text of a plain message stays whatever
  // `showCaption` says.
  const hideCaption = text && attachment?.kind === "file" && !showCaption;
  return {
    ...draft,
    ...(from && !showSender && { from: "" }),
    // The preview is sent in place of an empty text, and it repeats the caption.
    ...(hideCaption && { text: "", preview: formatRefPreview({ attachment }) }),
  };
}

export function createForwardActions(options: ForwardOptions) {
  const { store, showToast, closeModal, sendChat, prepareMembersChips } = options;

  /** Whatever is sent to the chat being edited would replace the edited message. */
  function refuseWhileEditing(): boolean {
    const editing = store.get().editing !== null;
    if (editing) showToast(FINISH_EDITING_FIRST, { kind: "warn" });
    return editing;
  }

  function openForwardModal(drafts: HelperDraft[]): void {
    const [forwardDraft] = drafts;
    // The order matters: with a dialog open or no draft, it returns before the edit warning or the
    // sign-in check can act.
    if (store.get().modal || !forwardDraft || refuseWhileEditing() || !requireSignedIn(store)) return;
    prepareMembersChips();
    // For a single draft this is `false`, and spreading it adds no field.
    const several = drafts.length > 1 && { forwardDrafts: drafts };
    store.set((state) => ({
      ...withDialog(state, { kind: "forward_select", forwardDraft, ...several }),
      replyDraft: null,
      forwardDraft: null,
    }));
  }

  function forwardFromFileViewer(): void {
    const viewed = locateViewedMessage(store.get());
    // Checked before the viewer closes, so a refusal leaves it open.
    if (!viewed || refuseWhileEditing()) return;
    const draft = buildHelperDraft(viewed.chatKey, viewed.message);
    if (!draft) return;
    closeModal();
    // `openForwardModal` gives up while a dialog is set, so it runs in a later task, after the
    // viewer has been closed.
    setTimeout(() => openForwardModal([draft]), 0);
  }

  function handleChatSelectionForward(): void {
    const selection = resolveChatSelection(store.get());
    // Messages that give no draft are left out; if none is left, `openForwardModal` returns
    // without a dialog.
    if (selection) openForwardModal(selection.messages.flatMap((line) => buildHelperDraft(selection.key, line) ?? []));
  }

  function sendForwardToTargets(targets: ChatTarget[], choices: ForwardChoices): void {
    const { modal } = store.get();
    if (modal?.kind !== "forward_select") return;
    const comment = normalizeLineBreaks(choices.comment).trim();
    // The choices are applied before the length check, so a hidden caption can't cause a refusal.
    const drafts = getForwardDrafts(modal).map((draft) => applyPrivacyChoices(draft, choices));
    // One message that is refused must not stay behind when the others go.
    const problem = [comment, ...drafts.map(({ text = "" }) => text)].map(findLengthProblem).find(Boolean);
    // The comment, if there is one, goes first and as a message of its own.
    const messages = [
      ...(comment ? [{ text: comment, forwardDraft: null }] : []),
      ...drafts.map((forwardDraft) => ({ text: "", forwardDraft })),
    ];
    // A problem empties the targets, so nothing is sent to anyone. Otherwise duplicates are
    // dropped: targets A, B and A with a comment and three drafts make 2 × 4 = 8 sends.
    // `preserveComposer` is set on each of them.
    const accepted = uniqueBy(problem ? [] : targets, conversationKey).flatMap((target) =>
      messages.map((message) => sendChat({ ...message, target, replyDraft: null, preserveComposer: true })),
    );
    // One accepted send is enough to close the dialog and clear the selection, even if others were
    // refused. With no targets the list is empty and the dialog stays.
    if (accepted.includes(true)) store.set((state) => ({ ...withoutDialog(state, modal), chatSelection: null }));
    // When nothing went out, the choice and the comment stay for another try, under the reason of the refusal.
    else store.set((state) => withDialogChanged(state, modal, { message: problem || state.status }));
  }

  return { openForwardModal, forwardFromFileViewer, handleChatSelectionForward, sendForwardToTargets };
}

export type ForwardActions = ReturnType<typeof createForwardActions>;
