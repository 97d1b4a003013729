/*
 * Checks that the tooltip of a call joins the known metrics and falls back to a sentence when
 * there are none.
 */
import { expect, test } from "vitest";
import { callQualityDetailOf, defaultCallQuality } from "./call-quality";

test.each([
  [
    { detail: "связь есть", participants: 0, p2p: false, videoQuality: 360 },
    "связь есть · участников: 0 · JVB · video: 360p",
  ],
  [{ detail: "", p2p: true }, "P2P"],
  [{ detail: "" }, "Метрики звонка пока недоступны"],
])("the tooltip of %j lists what is known", (known, expected) => {
  // A row names only the fields it changes, so its expected text rests on the defaults too.
  expect(callQualityDetailOf({ ...defaultCallQuality, ...known })).toBe(expected);
});
