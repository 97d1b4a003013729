import { type Attributes, buildElement } from "../../core/dom/build-element";
import type { AttachmentInfo } from "../media/attachment-info";

/** `url` is null while the file is not on the device. */
export type VoicePlayerOptions = Pick<AttachmentInfo, "url" | "fileId" | "name" | "size" | "mime"> & { msgIdx: number };

/** The parts that a player and its stand-in have in common. They start out disabled. */
export function buildVoiceControls(fileId: string | null, playLabel: string, attributes: Attributes) {
  const button = { type: "button", disabled: true };
  const play = buildElement("button", { ...button, class: "btn chat-voice-play icon", "aria-label": playLabel });
  const track = buildElement("button", { ...button, class: "btn chat-voice-track", "aria-label": "Перемотка" }, [
    buildElement("span", { class: "chat-voice-progress", "aria-hidden": true }),
  ]);
  const time = buildElement("div", { class: "chat-voice-time" }, ["—"]);
  const file = fileId ? { "data-file-kind": "audio", "data-file-id": fileId } : {};
  const root = buildElement("div", { ...attributes, ...file, "data-voice-state": "paused" }, [play, track, time]);
  root.style.setProperty("--voice-progress", "0%");
  return { root, play, track, time };
}

export type VoiceControls = ReturnType<typeof buildVoiceControls>;
