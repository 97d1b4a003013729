/*
 * Lets the attach button pick several files for the send dialog, once the user is connected,
 * signed in and has a chat.
 */
import { pickFiles } from "../../core/dom/fields/pick-files";
import { requireConnectedAndAuthed } from "../../core/guards";
import type { Store } from "../../core/store";
import type { OpenFileSendModal } from "./file-send-modal";
import { requireChat } from "./require-chat";

interface AttachButtonOptions {
  store: Store;
  attachBtn: HTMLElement;
  openFileSendModal: OpenFileSendModal;
}

export function createAttachButtonFeature({ store, attachBtn, openFileSendModal }: AttachButtonOptions) {
  function attach(): void {
    if (!requireConnectedAndAuthed(store)) return;
    // Settled before the picker opens, so the files go to the chat of the click.
    const target = requireChat(store);
    if (target) pickFiles({ multiple: true }, (files) => openFileSendModal(files, target));
  }

  return { bind: () => attachBtn.addEventListener("click", attach) };
}
