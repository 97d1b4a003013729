import { requireConnected, requireSignedIn } from "../../core/guards";
import type { AppActions } from "../../core/model/app-actions";
import type { ChatTarget } from "../../core/model/chat-target";
import type { AutoDownloadPrefs } from "../../core/model/files";
import type { Store } from "../../core/store";
import { loadAutoDownloadPrefs, saveAutoDownloadPrefs } from "../../persistence/file-cache/auto-download-prefs";
import { requireChat } from "./require-chat";

interface FileActionsOptions {
  store: Store;
  fileOffers: { accept: (fileId: string) => void; reject: (fileId: string) => void; clearCompleted: () => void };
  fileSendModal: {
    confirmFileSend: (text: string) => void;
    openFileSendModal: (files: File[], target: ChatTarget) => void;
  };
  onAutoDownloadPrefsReloaded: (userId: string, prefs: AutoDownloadPrefs) => void;
}

/** What the send dialog and the files page can ask for. */
export function createFileActionsFeature(options: FileActionsOptions) {
  const { store, fileOffers, fileSendModal, onAutoDownloadPrefsReloaded } = options;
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
      const target = requireChat(store, givenTarget);
      if (target) fileSendModal.openFileSendModal([file], target);
    },

    onAutoDownloadPrefsSave(prefs) {
      const { selfId } = store.get();
      if (!selfId) return;
      saveAutoDownloadPrefs(selfId, prefs);
      // Saving brings the limits into their range, so what counts is what is read back.
      onAutoDownloadPrefsReloaded(selfId, loadAutoDownloadPrefs(selfId));
    },
  } satisfies Partial<AppActions>;
}
