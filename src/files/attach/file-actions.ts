/*
 * Answers the interface's requests about files. Some go straight on to the offers and the send
 * dialog, while sending a file and saving preferences are first checked against the store. A file
 * reaches the dialog only with a connection, a signed-in user and a target chat.
 */
import { requireConnected, requireSignedIn } from "../../core/guards";
import type { AppActions } from "../../core/model/app-actions";
import type { AutoDownloadPrefs } from "../../core/model/files";
import { placeOnShow } from "../../core/model/state/dialogs";
import type { Store } from "../../core/store";
import { loadAutoDownloadPrefs, saveAutoDownloadPrefs } from "../../persistence/file-cache/auto-download-prefs";
import type { OpenFileSendModal } from "./file-send-modal";
import { requireChat } from "./require-chat";

interface FileActionsOptions {
  store: Store;
  fileOffers: { accept: (fileId: string) => void; reject: (fileId: string) => void; clearCompleted: () => void };
  fileSendModal: {
    confirmFileSend: (text: string) => void;
    /**
     * The dialog's answer, whether the upload queue already has the file, is dropped here.
     */
    openFileSendModal: (...request: Parameters<OpenFileSendModal>) => void;
  };
  onAutoDownloadPrefsReloaded: (userId: string, prefs: AutoDownloadPrefs) => void;
}

/** What the send dialog and the files page can ask for. */
export function createFileActionsFeature(options: FileActionsOptions) {
  const { store, fileOffers, fileSendModal, onAutoDownloadPrefsReloaded } = options;
  // The functions below are handed on detached from their features, so they must work without
  // `this`.
  return {
    onFileSendConfirm: fileSendModal.confirmFileSend,
    onFileOfferAccept: fileOffers.accept,
    onFileOfferReject: fileOffers.reject,
    onClearCompletedFiles: fileOffers.clearCompleted,

    onFileSend(file, givenTarget) {
      if (!requireConnected(store) || !requireSignedIn(store)) return;
      if (!file) {
        store.set({ status: "Выберите файл" });
        return;
      }
      // A given target wins over the selected chat. With neither, this is null and no dialog
      // opens.
      const target = requireChat(store, givenTarget);
      // The files page sends into any chat, without leading there.
      if (target) fileSendModal.openFileSendModal([file], target, { place: placeOnShow(store.get()) });
    },

    onAutoDownloadPrefsSave(prefs) {
      const { selfId } = store.get();
      // Preferences are stored per user, so without one nothing is saved or reported.
      if (!selfId) return;
      saveAutoDownloadPrefs(selfId, prefs);
      // Saving brings the limits into their range, so what counts is what is read back.
      onAutoDownloadPrefsReloaded(selfId, loadAutoDownloadPrefs(selfId));
    },
  } satisfies Partial<AppActions>;
}
