/*
 * Reduces what is known about a file to the few values that its row shows: tone, state text,
 * download label, badge and CSS classes. The offer or transfer is first mapped to a stage, then
 * the badge and the classes are added to it. Nothing is kept between calls, so the same info gives
 * the same row. The title, chips and buttons all draw on this one result.
 */
import { classNames } from "../../core/dom/build-element";
import { type FileBadgeKind, fileBadgeKind, fileKindLabel } from "../../core/format/files/file-badge";
import { isPdfFile } from "../../core/format/files/file-kind";
import { formatTransferProgress, formatTransferStatus } from "../../core/format/files/transfer-status";
import { stageOfTransfer } from "../../core/model/files";
import type { AttachmentInfo } from "./attachment-info";

interface Stage {
  stateTone: "idle" | "active" | "done" | "error";
  /** The only words about the state: the card has one line for them. */
  stateLabel: string;
  downloadLabel: string;
  downloadDisabled: boolean;
}

export interface FileRowState extends Stage {
  badgeKind: FileBadgeKind;
  kindLabel: string;
  rowClass: string;
  openable: boolean;
}

function stage(stateTone: Stage["stateTone"], stateLabel: string, downloadLabel = "Скачать"): Stage {
  return { stateTone, stateLabel, downloadLabel, downloadDisabled: false };
}

/**
 * The first matching check wins, and their order matters: a later one may hold as well, but would
 * tell less. An offer comes without a transfer, so it is settled before the transfer is looked at.
 */
function describeStage({ offer, transfer, hasProgress, url, fileId, acceptedBy, receivedBy }: AttachmentInfo): Stage {
  if (offer) return stage("idle", "Нужно принять", "Принять");
  // With no transfer at all, a file id means that the file can still be fetched; without one, only
  // a neutral word is left.
  if (!transfer) return stage("idle", fileId ? "Доступен" : "Файл");
  const { status } = transfer;
  // A running transfer blocks the button, and its label says which way the file is going. The
  // state text is the progress, which is later updated in place.
  if (hasProgress) {
    const downloadLabel = status === "uploading" ? "Загружается" : "Скачивается";
    return { ...stage("active", formatTransferProgress(transfer), downloadLabel), downloadDisabled: true };
  }
  const statusText = formatTransferStatus(transfer);
  // A failed upload has an address too, that of the user's own copy, so the error is asked about first.
  if (status === "error") return stage("error", statusText, "Повторить");
  // The label stays "Скачать", but there is nothing to fetch after a rejection, so the button is
  // disabled.
  if (status === "rejected") return { ...stage("error", statusText), downloadDisabled: true };
  // So has an own file whose offer the server has not answered yet.
  if (stageOfTransfer(transfer) === "unanswered") return stage("idle", statusText);
  // Having received a file says more than having accepted it, so acceptances are named only while
  // nobody has received it. Both texts are empty when there are no recipients to list.
  const recipients = (receivedBy && `Получили: ${receivedBy}`) || (acceptedBy && `Приняли: ${acceptedBy}`);
  // An address counts as done whatever the status, which is why the failed and unanswered cases
  // must be handled above.
  if (status === "complete" || url) return stage("done", recipients || "Готово");
  if (status === "uploaded") return stage("done", recipients || "Отправлено");
  return stage("idle", statusText);
}

export function describeFileRowState(info: AttachmentInfo): FileRowState {
  const badgeKind = isPdfFile(info.name, info.mime) ? "pdf" : fileBadgeKind(info.name, info.mime);
  // Only PDFs and documents get a button to open them, and only when there is an id or an address
  // to open them by.
  const openable = (badgeKind === "pdf" || badgeKind === "doc") && Boolean(info.fileId || info.url);
  const current = describeStage(info);
  const rowClass = classNames(
    `file-row-${badgeKind}`,
    `file-row-state-${current.stateTone}`,
    openable && "file-row-openable",
  );
  return { ...current, badgeKind, kindLabel: fileKindLabel(badgeKind), rowClass, openable };
}
