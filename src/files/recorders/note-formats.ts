import { nowSeconds } from "../../core/platform/clock";
import { type AutoSendMark, markForAutoSend } from "../attach/auto-send";

/** What sets one kind of recorded note apart from the other. */
export interface NoteFormat {
  /** The chat recognises a note by how its name begins. */
  namePrefix: string;
  mark: AutoSendMark;
  preferredTypes: readonly string[];
  defaultType: string;
  /** The first pattern that the recorded type matches gives the extension. */
  extensions: readonly (readonly [pattern: RegExp, extension: string])[];
  minDurationMs: number;
  title: string;
  tooShort: string;
}

export const VOICE_NOTE: NoteFormat = {
  namePrefix: "voice_",
  mark: "voice_record",
  preferredTypes: ["audio/ogg;codecs=opus", "audio/webm;codecs=opus", "audio/webm", "audio/ogg"],
  defaultType: "audio/webm",
  extensions: [
    [/ogg|opus/, "ogg"],
    [/webm/, "webm"],
    [/mp4/, "m4a"],
    [/mpeg/, "mp3"],
  ],
  minDurationMs: 650,
  title: "Голосовое",
  tooShort: "Запись слишком короткая",
};

export const VIDEO_NOTE: NoteFormat = {
  namePrefix: "video_note_",
  mark: "video_note_record",
  preferredTypes: ["video/webm;codecs=vp9,opus", "video/webm;codecs=vp8,opus", "video/webm", "video/mp4"],
  defaultType: "video/webm",
  extensions: [
    [/webm/, "webm"],
    [/mp4/, "mp4"],
    [/ogg/, "ogv"],
  ],
  minDurationMs: 900,
  title: "Видео",
  tooShort: "Видео слишком короткое",
};

export function buildNoteFile(format: NoteFormat, chunks: Blob[], recordedType: string): File {
  const type = recordedType.toLowerCase() || format.defaultType;
  const extension = format.extensions.find(([pattern]) => pattern.test(type))?.[1] ?? "webm";
  const file = new File(chunks, `${format.namePrefix}${nowSeconds()}.${extension}`, { type });
  return markForAutoSend(file, format.mark);
}
