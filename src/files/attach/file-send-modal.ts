import { detectFileKind } from "../../core/format/files/file-kind";
import { type ChatTarget, conversationKey } from "../../core/model/chat-target";
import type { FileSendModal } from "../../core/model/dialogs/modal-state";
import { findLengthProblem } from "../../core/model/message";
import {
  openDialogs,
  placeOnShow,
  withDialogChanged,
  withLateDialog,
  withoutDialog,
} from "../../core/model/state/dialogs";
import { selectedConversationKey } from "../../core/model/state/selected-chat";
import { createObjectUrl, releaseObjectUrl } from "../../core/platform/object-urls";
import type { Store } from "../../core/store";
import { applyDraftsLocal } from "../../persistence/stores/delivery-state";
import { setDraft } from "../../persistence/stores/drafts";
import { isMarkedForAutoSend } from "./auto-send";
import { copyChosenFiles, copyOf } from "./chosen-files";

interface FileSendModalOptions {
  store: Store;
  getComposerText: () => string;
  setComposerText: (text: string) => void;
  sendFile: (file: File, target: ChatTarget, caption: string) => boolean;
}

interface FileSendRequest {
  /** Stands in the dialog in place of the composer's text, which then stays where it is. */
  caption?: string;
  /** Where the dialog opens, or waits until the user is there: in the files' chat, unless told otherwise. */
  place?: string;
  /** Called when the user has confirmed, with the number of files that were accepted. */
  onSent?: (count: number) => void;
}

/** Answers whether the upload queue has them already. Only a note that its user has confirmed goes there at once. */
export type OpenFileSendModal = (files: File[], target: ChatTarget, request?: FileSendRequest) => boolean;

function captionHintFor(fileCount: number, editing: boolean): string {
  if (editing) return "Подпись недоступна во время редактирования";
  return fileCount > 1 ? "Подпись будет добавлена один раз (как подпись альбома)" : "";
}

async function createPreviewUrl(file: File): Promise<string> {
  return createObjectUrl((await copyOf(file)) ?? file);
}

function createPreviewUrls(files: readonly File[]): FileSendModal["previewUrls"] {
  return files.map((file) => {
    const kind = detectFileKind(file.name, file.type);
    const previewable = kind === "audio" ? files.length === 1 : kind !== "file";
    return previewable ? createPreviewUrl(file) : null;
  });
}

/**
 * The dialog comes back with the refused files, and says why. A recorded note, for one, cannot be made again. If others
 * were sent, the caption went with them.
 */
function refused(dialog: FileSendModal, files: File[], caption: string, message: string): FileSendModal {
  const left = files.length === dialog.files.length ? { caption } : { files, caption: "", restoreInput: null };
  return { ...dialog, ...left, message, previewUrls: createPreviewUrls(files) };
}

/** The way of every chosen file to the upload queue. The dialog borrows the composer's text as its caption. */
export function createFileSendModalFeature(options: FileSendModalOptions) {
  const { store, getComposerText, setComposerText, sendFile } = options;
  const whenSent = new WeakMap<readonly File[], FileSendRequest["onSent"]>();
  const canceled = new WeakSet<readonly File[]>();

  function writeDraft(key: string, text: string): void {
    const isOpenChat = key === selectedConversationKey(store.get());
    if (isOpenChat) setComposerText(text);
    store.set((state) => ({
      ...applyDraftsLocal(state, setDraft(state.drafts, key, text)),
      ...(isOpenChat && { input: text }),
    }));
  }

  /** Another tab may have written to the chat meanwhile. */
  function returnComposerText({ restoreInput, target }: FileSendModal): void {
    if (!restoreInput) return;
    const key = conversationKey(target);
    const { drafts } = store.get();
    writeDraft(key, drafts[key] ? `${restoreInput}\n${drafts[key]}` : restoreInput);
  }

  /** Closes the send dialog, if that is the open one, and hands out its record. */
  function takeDialog(): FileSendModal | null {
    const { modal } = store.get();
    if (modal?.kind !== "file_send") return null;
    modal.previewUrls.forEach(releaseObjectUrl);
    store.set(withoutDialog);
    return modal;
  }

  function closeModalIfFileSend(): boolean {
    const dialog = takeDialog();
    if (!dialog) return false;
    canceled.add(dialog.files);
    returnComposerText(dialog);
    return true;
  }

  function openDialog(files: File[], target: ChatTarget, request: FileSendRequest, message: string): void {
    const state = store.get();
    const chatKey = conversationKey(target);
    const { place = chatKey } = request;
    const editing = state.editing !== null && place === placeOnShow(state);
    const borrows = !editing && request.caption === undefined && chatKey === placeOnShow(state);
    const borrowed = borrows ? getComposerText().trimEnd() : "";
    if (borrowed) writeDraft(chatKey, "");
    copyChosenFiles(files, () => !canceled.has(files));
    const dialog: FileSendModal = {
      kind: "file_send",
      files,
      target,
      caption: (!editing && request.caption) || borrowed,
      captionDisabled: editing,
      captionHint: captionHintFor(files.length, editing),
      restoreInput: borrowed || null,
      previewUrls: createPreviewUrls(files),
      message,
    };
    whenSent.set(files, request.onSent);
    store.set((current) => withLateDialog(current, dialog, place));
  }

  const openFileSendModal: OpenFileSendModal = (files, target, request = {}) => {
    const [first] = files;
    if (!first) return false;
    const isConfirmedNote = files.length === 1 && isMarkedForAutoSend(first);
    if (isConfirmedNote && sendFile(first, target, "")) return true;
    openDialog(files, target, request, isConfirmedNote ? store.get().status : "");
    return false;
  };

  function confirmFileSend(text: string): void {
    const { modal } = store.get();
    const caption = text.trimEnd();
    const message = findLengthProblem(caption);
    if (message && modal?.kind === "file_send") {
      store.set((state) => withDialogChanged(state, modal, { message }));
      return;
    }
    const dialog = takeDialog();
    if (!dialog) return;
    const left: File[] = [];
    let accepted = 0;
    let reason = "";
    for (const file of dialog.files) {
      if (sendFile(file, dialog.target, accepted === 0 ? caption : "")) accepted += 1;
      else {
        left.push(file);
        reason = store.get().status;
      }
    }
    if (accepted > 0) whenSent.get(dialog.files)?.(accepted);
    if (left.length === 0) return;
    // A file that could not be read may lie on a network drive that is back by the next try.
    copyChosenFiles(left);
    store.set((state) => withLateDialog(state, refused(dialog, left, caption, reason)));
  }

  /** The dialogs are about to go with the page or the account. The texts that they have borrowed stay, as drafts. */
  function returnBorrowedTexts(): void {
    for (const dialog of openDialogs(store.get())) {
      if (dialog.kind !== "file_send") continue;
      returnComposerText(dialog);
      // If the page comes back after all, the text is not given back again.
      store.set((state) => withDialogChanged(state, dialog, { restoreInput: null }));
    }
  }

  // Ahead of the page's last save. Also when the browser means to keep the page: it may drop it all the same.
  window.addEventListener("pagehide", returnBorrowedTexts, { capture: true });

  return { openFileSendModal, confirmFileSend, closeModalIfFileSend, returnBorrowedTexts };
}

export type FileSendModalFeature = ReturnType<typeof createFileSendModalFeature>;
