/*
 * Puts a file transfer into words for the user: its stage picks a fixed text, except that an error
 * shows its own message, and the progress adds a percentage.
 */
import { type FileTransfer, stageOfTransfer, type TransferStage } from "../../model/files";
import { clamp } from "../../numbers";

/**
 * Leaving "error" out of the type makes the compiler demand a text for each other stage.
 */
const STAGE_TEXTS: Record<Exclude<TransferStage, "error">, string> = {
  unanswered: "Ожидание подтверждения",
  awaited: "Ожидание отправителя",
  uploading: "Загрузка",
  downloading: "Скачивание",
  uploaded: "Файл загружен",
  complete: "Готово",
  rejected: "Отклонено",
};

/** Bytes are moving right now. */
export function isTransferActive({ status }: FileTransfer): boolean {
  return status === "uploading" || status === "downloading";
}

export function transferPercent({ progress }: FileTransfer): number {
  // Progress is already in percent: 49.6 gives 50, and 100.7 gives 100.
  return clamp(Math.round(progress), 0, 100);
}

export function formatTransferStatus(transfer: FileTransfer): string {
  const stage = stageOfTransfer(transfer);
  // An empty error message also falls back to "неизвестно".
  return stage === "error" ? `Ошибка: ${transfer.error || "неизвестно"}` : STAGE_TEXTS[stage];
}

/** For an active transfer: "Скачивание 50%". */
export function formatTransferProgress(transfer: FileTransfer): string {
  return `${formatTransferStatus(transfer)} ${transferPercent(transfer)}%`;
}
