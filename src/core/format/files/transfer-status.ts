import type { FileTransfer, TransferStatus } from "../../model/files";
import { clamp } from "../../numbers";

const STATUS_TEXTS: Record<Exclude<TransferStatus, "offering" | "error">, string> = {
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
  return clamp(Math.round(progress), 0, 100);
}

export function formatTransferStatus({ status, direction, error }: FileTransfer): string {
  if (status === "error") return `Ошибка: ${error || "неизвестно"}`;
  if (status === "offering") return direction === "out" ? "Ожидание подтверждения" : "Ожидание отправителя";
  return STATUS_TEXTS[status];
}

/** For an active transfer: "Скачивание 50%". */
export function formatTransferProgress(transfer: FileTransfer): string {
  return `${formatTransferStatus(transfer)} ${transferPercent(transfer)}%`;
}
