/*
 * Plays real media elements on the page and checks the document-wide rules: one sound at a time, a
 * voice note's autoplay that lapses, and videos muted by default. The elements must be attached,
 * since the listeners sit on the document.
 */
import { beforeAll, expect, test, vi } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import { recordVoiceAutoplayIntent } from "../voice/voice-playback";
import { renderVoicePlayer } from "../voice/voice-player";
import { installMediaListeners } from "./media-state";

// Installed once for the file, as every further call would add another set of document listeners.
// The host stays detached, so its own listeners see none of these players.
beforeAll(() => installMediaListeners(buildElement("div"), vi.fn()));

test("a player that starts pauses every other one on the page, but not the camera's picture", async () => {
  const [camera, video, voice] = [buildElement("video"), buildElement("video"), buildElement("audio")];
  camera.srcObject = new MediaStream();
  document.body.append(camera, video, voice);
  // Starting the voice pauses the video, while the camera is spared because it has a srcObject.
  for (const media of [camera, video, voice]) await media.play();
  expect([camera.paused, video.paused, voice.paused]).toEqual([false, true, false]);
});

test("a voice note that arrives when the user has played something else since does not start", async () => {
  recordVoiceAutoplayIntent("f1");
  await document.body.appendChild(buildElement("video")).play();
  const note = renderVoicePlayer({ url: "blob:a", fileId: "f1", name: "", size: 1, mime: null, msgIdx: 0 });
  expect(note.dataset.voiceState).toBe("paused");
});

test.each([
  ["starts silent", {}, false, true],
  ["keeps the sound that it is allowed", { "data-allow-audio": 1 }, false, false],
  ["keeps the sound that the user turned on", {}, true, false],
])("a video %s", async (_, attributes, turnedOn, muted) => {
  const video = document.body.appendChild(buildElement("video", attributes));
  // Stands for the user changing the volume before the video first plays.
  if (turnedOn) video.dispatchEvent(new Event("volumechange"));
  await video.play();
  expect(video.muted).toBe(muted);
});
