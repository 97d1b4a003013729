/*
 * Turns the state of a file into the buttons offered beside it: at most one to open it and at most
 * one to get it. The buttons do nothing themselves; `data-action` names what a click means, and
 * the other data attributes carry the id that the action needs. Labels and the disabled flag come
 * from the row state, so the buttons agree with the words on the card.
 */
import { type Attributes, buildElement, presentIf } from "../../core/dom/build-element";
import { isFailedOwnTransfer } from "../../core/model/files";
import { type AttachmentInfo, fileDataAttributes } from "./attachment-info";
import type { FileRowState } from "./file-row-state";

interface FileActionOptions {
  caption: string;
  msgIdx: number;
  visualMedia: boolean;
}

const DOWNLOAD_CLASS = "btn file-action file-action-download";

function renderButton(label: string, attributes: Attributes): HTMLElement {
  return buildElement("button", { type: "button", ...attributes }, [label]);
}

function renderOpenAction(info: AttachmentInfo, { badgeKind }: FileRowState, options: FileActionOptions): HTMLElement {
  return renderButton(badgeKind === "pdf" ? "Открыть PDF" : "Открыть", {
    class: "btn btn-primary file-action file-action-open",
    "data-action": "open-file-viewer",
    "data-file-kind": badgeKind,
    "aria-label": `Открыть: ${info.name}`,
    ...fileDataAttributes(info, options.msgIdx, options.caption),
  });
}

/**
 * The order of the checks decides which action wins, since a file can meet several conditions at
 * once. An offer has to be accepted before anything else can happen.
 */
function renderFetchAction(
  { name, offer, transfer, fileId, url }: AttachmentInfo,
  row: FileRowState,
): HTMLElement | null {
  const label = `${row.downloadLabel}: ${name}`;
  if (offer) {
    return renderButton(row.downloadLabel, {
      class: "btn btn-primary file-action file-action-accept",
      "data-action": "file-accept",
      "data-file-id": offer.id,
      "aria-label": label,
    });
  }
  // Asked before the file id, so that a failed own file gets a retry even when it has an id. The
  // retry is found by the transfer's local id.
  if (transfer && isFailedOwnTransfer(transfer)) {
    return renderButton(row.downloadLabel, {
      class: DOWNLOAD_CLASS,
      "data-action": "file-retry",
      "data-local-id": transfer.localId,
      "aria-label": label,
    });
  }
  // The button stays visible but disabled while a transfer runs or after a rejection, as the row
  // state says.
  if (fileId) {
    return renderButton(row.downloadLabel, {
      class: DOWNLOAD_CLASS,
      "data-action": "file-download",
      "data-file-id": fileId,
      "aria-label": label,
      disabled: presentIf(row.downloadDisabled),
    });
  }
  // With an address but no id, a plain link lets the browser save the file, and no `data-action`
  // is needed.
  if (!url) return null;
  const title = `Скачать: ${name}`;
  const link = { class: DOWNLOAD_CLASS, href: url, download: name, title, "aria-label": title };
  return buildElement("a", link, ["Скачать"]);
}

export function renderFileActions(info: AttachmentInfo, row: FileRowState, options: FileActionOptions): HTMLElement[] {
  // Pictures and videos are opened by their preview, so they get no second button for it.
  const open = row.openable && !options.visualMedia ? renderOpenAction(info, row, options) : null;
  // Dropping the nulls leaves an empty list when there is nothing to do, which the media overlay
  // tests by its length.
  return [open, renderFetchAction(info, row)].filter((action) => action !== null);
}
