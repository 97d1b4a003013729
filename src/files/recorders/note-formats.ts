/*
 * Holds what differs between voice and video notes and builds the file that is handed on for
 * sending. `buildNoteFile` takes a format, the recorded chunks and the reported MIME type, and
 * derives the name and type of the file from them. The minimum durations are only declared here;
 * the recorder compares them before it builds a file.
 */
import { nowSeconds } from "../../core/platform/clock";
import type { AutoSendMark } from "../attach/auto-send";

const VOICE_MIN_DURATION_MS = 650;
const VIDEO_NOTE_MIN_DURATION_MS = 900;

/** What sets one kind of recorded note apart from the other. */
export interface NoteFormat {
  /** The chat recognises a note by how its name begins. */
  namePrefix: string;
  mark: AutoSendMark;
  preferredTypes: readonly string[];
  defaultType: string;
  extensionOf: (type: string) => string;
  minDurationMs: number;
  title: string;
  tooShort: string;
}

/** Opus sound is named "ogg" in any container. */
function voiceFileExtension(type: string): string {
  // This test comes first because "audio/webm;codecs=opus" also contains "webm"; it yields "ogg",
  // while the file's type stays webm.
  if (/ogg|opus/.test(type)) return "ogg";
  if (type.includes("mp4")) return "m4a";
  return type.includes("mpeg") ? "mp3" : "webm";
}

function videoNoteFileExtension(type: string): string {
  if (type.includes("webm")) return "webm";
  if (type.includes("mp4")) return "mp4";
  return type.includes("ogg") ? "ogv" : "webm";
}

export const VOICE_NOTE: NoteFormat = {
  namePrefix: "voice_",
  mark: "voice_record",
  preferredTypes: ["audio/ogg;codecs=opus", "audio/webm;codecs=opus", "audio/webm", "audio/ogg"],
  defaultType: "audio/webm",
  extensionOf: voiceFileExtension,
  minDurationMs: VOICE_MIN_DURATION_MS,
  title: "Голосовое",
  tooShort: "Запись слишком короткая",
};

export const VIDEO_NOTE: NoteFormat = {
  namePrefix: "video_note_",
  mark: "video_note_record",
  preferredTypes: ["video/webm;codecs=vp9,opus", "video/webm;codecs=vp8,opus", "video/webm", "video/mp4"],
  defaultType: "video/webm",
  extensionOf: videoNoteFileExtension,
  minDurationMs: VIDEO_NOTE_MIN_DURATION_MS,
  title: "Видео",
  tooShort: "Видео слишком короткое",
};

export function buildNoteFile(format: NoteFormat, chunks: Blob[], recordedType: string): File {
  // An empty type falls back to the format's default, so a voice note then becomes "audio/webm"
  // with the extension "webm".
  const type = recordedType.toLowerCase() || format.defaultType;
  return new File(chunks, `${format.namePrefix}${nowSeconds()}.${format.extensionOf(type)}`, { type });
}
