/*
 * Shares or deletes the file that is open in the viewer. Sharing works on the dialog as it was at
 * the click and goes down a ladder: the public link, then the bytes, then copying the link to the
 * clipboard. Deletion depends on the message still being found in its chat and being the user's
 * own.
 */
import type { ShowToast } from "../../core/appearance/toast-feature";
import { requireSent } from "../../core/guards";
import type { FileViewerModal } from "../../core/model/dialogs/modal-state";
import type { Send } from "../../core/model/frames/gateway-message";
import { copyText } from "../../core/platform/clipboard";
import { blobOfObjectUrl } from "../../core/platform/object-urls";
import type { Store } from "../../core/store";
import { OCTET_STREAM } from "../../persistence/file-cache/mime-types";
import { withoutEditOf } from "../../persistence/messages/local-removal";
import { readOwnCacheEntry } from "../transfers/cached-copy";
import { authorizeFileUrl } from "../transfers/http/file-urls";
import { findTransfer } from "../transfers/known-file";
import { deletableMessageId } from "./viewed-message";

interface FileViewerActionsOptions {
  store: Store;
  send: Send;
  showToast: ShowToast;
  closeModal: () => void;
}

/** Null for an address that works only on this device or with a token. */
function publicLinkOf({ url, standIn }: FileViewerModal): string | null {
  if (standIn || url.startsWith("blob:")) return null;
  const authorized = authorizeFileUrl(url);
  return authorized.headers.Authorization ? null : authorized.url;
}

async function fetchBytes(address: string): Promise<Blob | null> {
  const { url, headers } = authorizeFileUrl(address);
  try {
    const response = await fetch(url, { headers, cache: "no-store" });
    // The await keeps a failure while the body is read inside this try; a bare promise would
    // reject past the catch. A bad status and a network error thus look the same to the caller.
    return response.ok ? await response.blob() : null;
  } catch {
    return null;
  }
}

/** A sheet that the user cancels counts as a refusal. */
async function offerToShareSheet(data: ShareData): Promise<boolean> {
  try {
    // Where canShare does not exist the call throws, and the catch turns that into a refusal.
    if (data.files && !navigator.canShare(data)) return false;
    await navigator.share(data);
    return true;
  } catch {
    return false;
  }
}

export function createFileViewerActionsFeature({ store, send, showToast, closeModal }: FileViewerActionsOptions) {
  /** The file itself, never the thumbnail or the stream that stands in for it. */
  async function readFullBytes({ url, standIn, fileId = "" }: FileViewerModal): Promise<Blob | null> {
    const source = standIn ? findTransfer(store.get(), fileId)?.url : url;
    if (source) return blobOfObjectUrl(source) ?? fetchBytes(source);
    return (await readOwnCacheEntry(store, fileId))?.blob ?? null;
  }

  async function shareViewerFileBytes(modal: FileViewerModal): Promise<boolean> {
    const bytes = await readFullBytes(modal);
    if (!bytes) return false;
    // An empty type falls through as well, since a Blob of unknown type reports "".
    const file = new File([bytes], modal.name, { type: modal.mime || bytes.type || OCTET_STREAM });
    return offerToShareSheet({ title: modal.name, files: [file] });
  }

  async function copyViewerLink(link: string | null): Promise<void> {
    if (!link) showToast("Прямая ссылка на защищённый файл отключена", { kind: "info" });
    else if (await copyText(link)) showToast("Ссылка скопирована", { kind: "success" });
    else showToast("Не удалось скопировать ссылку", { kind: "warn" });
  }

  async function shareFromFileViewer(): Promise<void> {
    const { modal } = store.get();
    if (modal?.kind !== "file_viewer" || !modal.url) return;
    const link = publicLinkOf(modal);
    if ("share" in navigator) {
      // A refused link is not the end: the bytes are offered next, and the link is copied if that
      // fails too.
      if (link && (await offerToShareSheet({ title: modal.name, url: link }))) return;
      if (await shareViewerFileBytes(modal)) return;
    }
    await copyViewerLink(link);
  }

  function deleteFromFileViewer(): void {
    // The id has to be taken before closeModal, because deletableMessageId looks the message up
    // through the open dialog.
    const id = deletableMessageId(store.get());
    if (id === null) return;
    closeModal();
    // The viewer is already closed here, even if the request cannot be sent; the status then does
    // not announce a deletion.
    if (!requireSent(store, send, { type: "message_delete", id })) return;
    store.set((state) => ({ ...withoutEditOf(state, [id]), status: "Удаляем сообщение…" }));
  }

  return { shareFromFileViewer, deleteFromFileViewer };
}

export type FileViewerActions = ReturnType<typeof createFileViewerActionsFeature>;
