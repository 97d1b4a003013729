import { beforeAll, expect, test, vi } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import { installMediaListeners } from "./media-state";

beforeAll(() => installMediaListeners(buildElement("div"), vi.fn()));

test("a player that starts pauses every other one on the page, but not the camera's picture", async () => {
  const [camera, video, voice] = [buildElement("video"), buildElement("video"), buildElement("audio")];
  camera.srcObject = new MediaStream();
  document.body.append(camera, video, voice);
  for (const media of [camera, video, voice]) await media.play();
  expect([camera.paused, video.paused, voice.paused]).toEqual([false, true, false]);
});

test.each([
  ["starts silent", {}, false, true],
  ["keeps the sound that it is allowed", { "data-allow-audio": 1 }, false, false],
  ["keeps the sound that the user turned on", {}, true, false],
])("a video %s", async (_, attributes, turnedOn, muted) => {
  const video = document.body.appendChild(buildElement("video", attributes));
  if (turnedOn) video.dispatchEvent(new Event("volumechange"));
  await video.play();
  expect(video.muted).toBe(muted);
});
