export type MediaKind = "image" | "video" | "audio";
export type FileKind = MediaKind | "file";
export type DocumentKind = "pdf" | "archive" | "doc";
type Mime = string | null | undefined;

const MEDIA_KINDS: readonly MediaKind[] = ["image", "video", "audio"];
const DOCUMENT_KINDS: readonly DocumentKind[] = ["pdf", "archive", "doc"];

const EXTENSIONS: Record<MediaKind | DocumentKind, RegExp> = {
  image: /\.(png|jpe?g|gif|webp|bmp|ico|svg|heic|heif)$/,
  video: /\.(mp4|m4v|mov|webm|ogv|mkv|avi|3gp|3g2)$/,
  audio: /\.(mp3|m4a|aac|wav|ogg|opus|flac)$/,
  pdf: /.\.pdf$/,
  archive: /.\.(zip|rar|7z|tar|gz|bz2|xz)$/,
  doc: /.\.(docx?|rtf|txt|md|odt|xlsx?|csv|pptx?)$/,
};

const JOINT = "[_\\s-]?";
const TOKEN_EDGE = "[_\\s()[\\]-]";

/** A dot is no edge, so "photo.xyz" holds no keyword while "photo_1.xyz" does. */
function keywordPattern(...words: string[]): RegExp {
  return new RegExp(`(^|${TOKEN_EDGE})(${words.join("|")})(${TOKEN_EDGE}|\\d|$)`);
}

const KEYWORDS: Record<MediaKind, RegExp> = {
  image: keywordPattern(
    `img|image|photo|pic|picture|screen${JOINT}shot|shot|dsc|pxl|selfie|scan`,
    "скрин|скриншот|фото|картин|изображ|снимок",
  ),
  video: keywordPattern(`video|vid|movie|clip|screencast|screen${JOINT}(rec|record|recording)`, "видео|ролик"),
  audio: keywordPattern(
    `audio|voice|sound|music|song|track|record|rec|memo|note|voice${JOINT}note`,
    "аудио|звук|музык|песня|голос|запис|диктофон|заметк",
  ),
};

/** The type with its parameters, which tell a voice note from a video; empty when there is none. */
export function lowerCaseMime(mime: Mime): string {
  return mime?.trim().toLowerCase() ?? "";
}

/** Picture types that browsers cannot draw: scans, and the sources of cameras and drawing programs. */
const UNDRAWN_IMAGE_MIME = /^image\/(tiff|vnd\.(adobe|d)|x-(adobe|canon|nikon|photoshop|sony|xcf))/;
const UNTYPED_MIMES = ["", "application/octet-stream"];

/** Only an address has a query and a fragment; "#" and "?" belong to a file's name. */
const ADDRESS = /^(?:[a-z][a-z\d+.-]*:\/\/|blob:|\/)/i;

function isPdfMime(mime: Mime): boolean {
  return /^application\/pdf$|\+pdf$/.test(lowerCaseMime(mime));
}

/** The name, or the last path segment of an address, in lower case. */
function fileBaseName(name: string): string {
  const path = ADDRESS.test(name) ? name.replace(/[?#].*/s, "") : name;
  const start = Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\")) + 1;
  return path.slice(start).trim().toLowerCase();
}

/** Empty when the only dot opens or closes the name. */
export function fileExtension(name: string): string {
  return /.\.([^.]+)$/s.exec(fileBaseName(name))?.[1] ?? "";
}

export function detectDocumentKind(name: string, mime: Mime): DocumentKind | null {
  if (isPdfMime(mime)) return "pdf";
  const base = fileBaseName(name);
  return DOCUMENT_KINDS.find((kind) => EXTENSIONS[kind].test(base)) ?? null;
}

function guessFromKeywords(name: string, mime: Mime): MediaKind | undefined {
  // Words in the name are only a guess: "scan_001.pdf" is a document, and a typed "video_player.js" a script.
  if (!UNTYPED_MIMES.includes(lowerCaseMime(mime)) || detectDocumentKind(name, mime)) return undefined;
  const base = fileBaseName(name);
  return MEDIA_KINDS.find((kind) => KEYWORDS[kind].test(base));
}

/** Asks, from the surest to the least sure: the media type, the extension, words in the name, the hint. */
export function detectFileKind(name: string, mime: Mime, hint?: string | null): FileKind {
  const type = lowerCaseMime(mime);
  const base = fileBaseName(name);
  if (UNDRAWN_IMAGE_MIME.test(type)) return "file";
  return (
    MEDIA_KINDS.find((kind) => type.startsWith(`${kind}/`)) ??
    MEDIA_KINDS.find((kind) => EXTENSIONS[kind].test(base)) ??
    guessFromKeywords(name, mime) ??
    MEDIA_KINDS.find((kind) => kind === hint?.trim().toLowerCase()) ??
    "file"
  );
}

export function isImageFile(name: string, mime: Mime): boolean {
  return detectFileKind(name, mime) === "image";
}

export function isVideoFile(name: string, mime: Mime): boolean {
  return detectFileKind(name, mime) === "video";
}

export function isPdfFile(name: string, mime: Mime): boolean {
  return isPdfMime(mime) || fileBaseName(name).endsWith(".pdf");
}

export function isVideoNoteName(name: string): boolean {
  return /^video[_-]note|_video_note/.test(fileBaseName(name));
}

export function isVoiceNoteName(name: string): boolean {
  return /^voice(_|-note)|_voice_note/.test(fileBaseName(name));
}
