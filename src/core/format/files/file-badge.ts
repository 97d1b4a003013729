/*
 * Turns a file's name and MIME type into its badge. The media kinds are tried first and the
 * document kinds only after them; the resulting kind picks the label and the word, and goes into
 * the hue.
 */
import { avatarHue } from "../avatar-fallback";
import { type DocumentKind, detectDocumentKind, detectFileKind, fileExtension, type MediaKind } from "./file-kind";

export type FileBadgeKind = MediaKind | DocumentKind | "other";

export interface FileBadge {
  kind: FileBadgeKind;
  /** A few capital letters for the icon. */
  label: string;
  hue: number;
}

const MAX_LABEL_LENGTH = 4;

/** Kinds without a label of their own show the file's extension. */
const KINDS: Record<FileBadgeKind, { word: string; label?: string }> = {
  image: { word: "Фото", label: "IMG" },
  video: { word: "Видео", label: "VID" },
  audio: { word: "Аудио", label: "AUD" },
  pdf: { word: "PDF", label: "PDF" },
  archive: { word: "Архив", label: "ZIP" },
  doc: { word: "Документ" },
  other: { word: "Файл" },
};

export function fileBadgeKind(name: string, mime: string | null | undefined): FileBadgeKind {
  const kind = detectFileKind(name, mime);
  // "file" means no media kind matched, so "scan_001.pdf" gets its second look here and becomes
  // "pdf".
  return kind === "file" ? (detectDocumentKind(name, mime) ?? "other") : kind;
}

export function fileBadge(name: string, mime: string | null | undefined): FileBadge {
  const kind = fileBadgeKind(name, mime);
  // "my.markdown" gives "MARK"; ".zip" has no extension by these rules and gives "FILE".
  const label = KINDS[kind].label ?? (fileExtension(name).toUpperCase().slice(0, MAX_LABEL_LENGTH) || "FILE");
  // The name is part of the hashed text, so two PDFs can differ in colour while one file keeps its
  // own.
  return { kind, label, hue: avatarHue(`${kind}:${label}:${name.trim()}`) };
}

export function fileKindLabel(kind: FileBadgeKind): string {
  return KINDS[kind].word;
}
