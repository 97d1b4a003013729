/*
 * Pins the height and bitrate that the video rules give for audio mode, phones of 2 GB and 4 GB,
 * and a desktop.
 */
import { expect, test } from "vitest";
import { callVideoBitrate, callVideoHeight } from "./call-video";

/**
 * "3g" and unknown memory both stay clear of the low-end rule.
 */
const DESKTOP = { mobile: false, saveData: false, effectiveType: "3g", deviceMemoryGb: null };

test.each([
  ["audio", {}, [180, 150_000]],
  ["video", { mobile: true, deviceMemoryGb: 2 }, [360, 450_000]],
  ["video", { mobile: true, deviceMemoryGb: 4 }, [480, 900_000]],
  ["video", {}, [720, 1_500_000]],
] as const)("%s on a device with %j gets %j", (mode, traits, expected) => {
  const height = callVideoHeight(mode, { ...DESKTOP, ...traits });
  expect([height, callVideoBitrate(height)]).toEqual(expected);
});
