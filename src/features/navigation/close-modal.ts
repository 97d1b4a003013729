import { withoutDialog, withUpdateDismissed } from "../../core/model/state/dialogs";
import type { Store } from "../../core/store";

interface CloseModalOptions {
  store: Store;
  clearSendMenuDraft: () => void;
  closeCallModal: () => void;
  /** Answers whether it has closed the dialog itself. */
  closeFileSendModalIfFileSend: () => boolean;
  clearMembersAddLookups: () => void;
}

export function createCloseModalFeature({ store, ...owners }: CloseModalOptions) {
  function closeModal(): void {
    const kind = store.get().modal?.kind;
    if (!kind) return;
    if (kind === "call") {
      // Closing ends, rejects or cancels the call, and only the calls feature knows which.
      owners.closeCallModal();
      return;
    }
    if (kind === "file_send" && owners.closeFileSendModalIfFileSend()) return;
    if (kind === "context_menu") owners.clearSendMenuDraft();
    if (kind === "members_add") owners.clearMembersAddLookups();
    store.set(kind === "update" ? withUpdateDismissed : withoutDialog);
  }

  return { closeModal };
}

export type CloseModalFeature = ReturnType<typeof createCloseModalFeature>;
