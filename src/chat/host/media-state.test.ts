import { beforeAll, expect, test, vi } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import { installMediaListeners } from "./media-state";

beforeAll(() => installMediaListeners(buildElement("div"), vi.fn()));

test("a player that starts pauses every other one on the page", async () => {
  const [video, voice] = [buildElement("video"), buildElement("audio")];
  document.body.append(video, voice);
  await video.play();
  await voice.play();
  expect([video.paused, voice.paused]).toEqual([true, false]);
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
