/*
 * Boils the app state down to the page, the connection, the selected chat, the open dialog and the
 * number of file transfers, leaving out file names and message texts.
 */
import type { AppState } from "../../core/model/app-state";
import type { TransferStatus } from "../../core/model/files";
import { selectedConversationKey } from "../../core/model/state/selected-chat";

export function summarizeAppState(state: AppState) {
  const { page, conn, authed, selected, modal, fileTransfers } = state;
  // The three counts need not add up to `total`: a transfer in some further status is counted
  // there alone.
  const count = (wanted: TransferStatus) => fileTransfers.filter(({ status }) => status === wanted).length;
  return {
    page,
    conn,
    authed,
    selected: selected && `${selected.kind}:${selected.id}`,
    chat_key: selectedConversationKey(state) || null,
    modal: modal?.kind ?? null,
    ...(modal?.kind === "file_viewer" && modal.fileId && { viewer_file_id: modal.fileId }),
    file_transfers: {
      total: fileTransfers.length,
      downloading: count("downloading"),
      uploading: count("uploading"),
      error: count("error"),
    },
  };
}
