/*
 * Lists the newest files exchanged in a room and leads on to the full file page. The card filters
 * the transfers in the state by room, sorts them by a time taken from their local id, and hands a
 * few rows to the shared list card along with the full count. The work is repeated only when the
 * room or the transfers change.
 */
import { buildBlock } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { setDisabled, setHidden } from "../../core/dom/reconcile";
import { joinDetails } from "../../core/format/details";
import { formatFileSize } from "../../core/format/files/file-size";
import { formatTransferGroupTime, transferTimeFromLocalId } from "../../core/format/files/transfer-time";
import { NO_LABEL } from "../../core/format/labels";
import type { FileTransfer } from "../../core/model/files";
import { createChangeDetector } from "../../core/same-inputs";
import type { Section } from "../cards";
import { buildRowTexts, createListCard } from "./list-card";
import type { RoomView } from "./room-view";

const SHOWN_FILES_LIMIT = 6;

/**
 * The transfer's own id is the source of its time, both for sorting and for the text in the row.
 */
const timeOf = ({ localId }: FileTransfer) => transferTimeFromLocalId(localId);

function buildFileRow(transfer: FileTransfer): HTMLElement {
  const { name, size, status } = transfer;
  // A size of 0 gives false instead of a text, so an unknown size is not printed as an empty file.
  const details = joinDetails(formatTransferGroupTime(timeOf(transfer)), size > 0 && formatFileSize(size), status);
  return buildBlock("member-row", buildBlock("member-main", buildRowTexts(name || NO_LABEL, details)));
}

/** The room's newest files, of those that this device knows. */
export function createMediaCard(onOpenFiles: () => void): Section<RoomView> {
  const openButton = buildButton("btn", "Открыть «Файлы»", onOpenFiles);
  const { root, show } = createListCard(
    "Общие медиа",
    "Пока нет файлов/медиа",
    buildBlock("profile-actions", openButton),
  );
  const inputsChanged = createChangeDetector();

  function update({ id, state: { fileTransfers } }: RoomView): void {
    // Everything below depends on these two inputs alone; a value newly used there has to be added
    // here, or the card would go stale.
    if (!inputsChanged(id, fileTransfers)) return;
    // `filter` returns a new array, so sorting it in place does not reorder the state. For times
    // 100 and 300 the difference is 200, which puts the later file first.
    const files = fileTransfers.filter(({ room }) => room === id).sort((a, b) => timeOf(b) - timeOf(a));
    // With nine files the card shows six rows, while the counter still says 9.
    show(files.slice(0, SHOWN_FILES_LIMIT).map(buildFileRow), files.length);
    setHidden(root, !id);
    setDisabled(openButton, !id);
  }

  return { root, update };
}
