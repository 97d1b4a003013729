/*
 * Plays a slow sign-in with fake timers and one text field, which is first without focus and then
 * written in.
 */
import { expect, test, vi } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import { focusElement } from "../../core/dom/focus";
import { signedInState } from "../../testing/app-store";
import { createUnseenReturn } from "./unseen-return";

const RETURNING = signedInState({ authed: false, authMode: "auto" });

test("a slow return shows its page to everybody but a writer, who is given time after each text", () => {
  vi.useFakeTimers();
  const redraw = vi.fn();
  const isUnseenReturn = createUnseenReturn(redraw);
  const field = document.body.appendChild(buildElement("textarea"));
  const isSeenAfter = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return !isUnseenReturn(RETURNING);
  };

  field.value = "Черновик";
  // 1400 and 100 add up to the wait of 1500 ms; the draft does not prolong it while its field has
  // no focus.
  expect([isSeenAfter(0), isSeenAfter(1400), isSeenAfter(100)]).toEqual([false, false, true]);
  isUnseenReturn(signedInState());

  focusElement(field);
  expect([isSeenAfter(0), isSeenAfter(10_400)]).toEqual([false, false]);
  // The field still holds its text at this moment, so the wait starts anew at 10 400 ms and ends
  // at 11 900; without the key the page could come at 10 500.
  field.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
  field.value = "";
  expect([isSeenAfter(1400), isSeenAfter(100)]).toEqual([false, true]);
  // One redraw for each of the two times that the page became due.
  expect(redraw).toHaveBeenCalledTimes(2);

  field.value = "пароль";
  field.dispatchEvent(new KeyboardEvent("keydown", { key: "Home", bubbles: true }));
  expect(isSeenAfter(0), "what is typed on the page itself does not send it away").toBe(true);
});
