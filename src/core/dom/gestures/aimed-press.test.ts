/*
 * Checks which row a click reaches after rows have changed places. Boxes and hit testing are faked
 * from the rows' order in the list, so moving a row also moves its box.
 */
import { expect, test } from "vitest";
import { buildElement } from "../build-element";
import { createAim } from "./aimed-press";

const ROW_PX = 50;

function listOfThree() {
  const rows = ["first", "second", "third"].map((text) => buildElement("button", { type: "button" }, [text]));
  const list = buildElement("div", {}, rows);
  const clicked: (string | null)[] = [];
  for (const row of rows) {
    // Worked out at each call: the second row spans 50 to 100, then 0 to 50 once the first has
    // gone to the end.
    row.getBoundingClientRect = () => new DOMRect(0, [...list.children].indexOf(row) * ROW_PX, 100, ROW_PX);
    row.addEventListener("click", () => clicked.push(row.textContent));
  }
  document.body.replaceChildren(list);
  document.elementFromPoint = (_, y) => list.children[Math.floor(y / ROW_PX)] ?? null;

  /** The browser sends it to whatever is the first row by then. */
  function send(type: string, detail = 0, timeStamp = performance.now()): void {
    const event = new PointerEvent(type, { bubbles: true, cancelable: true, detail, clientX: 10, clientY: 10 });
    // Scripted events are untrusted, and `passOn` would ignore them.
    Object.defineProperties(event, { isTrusted: { value: true }, timeStamp: { value: timeStamp } });
    list.firstElementChild?.dispatchEvent(event);
  }

  const moveToEnd = (index: number) => list.append(rows[index] ?? "");
  return { ...createAim(list), clicked, send, moveToEnd };
}

test("a click without a press, as assistive software sends it, reaches the row that it names", () => {
  const { clicked, send, moveToEnd } = listOfThree();
  send("pointerdown");
  send("click", 1);
  moveToEnd(0);
  send("click", 1);
  send("pointerdown");
  // Without the cancel, the press would still be remembered, and would draw the next click to the
  // second row.
  send("pointercancel");
  moveToEnd(1);
  send("click", 1);
  expect(clicked).toEqual(["first", "second", "third"]);
});

test.each([
  ["the page's time", () => performance.now()],
  ["the time of day", Date.now],
])("a touch that tells %s reaches the row that has just moved away", (_, now) => {
  const { clicked, send, moveToEnd, remember } = listOfThree();
  remember();
  moveToEnd(0);
  // The first row now begins at 100, so the press at 10 is passed on to 110. `Date.now` gives a
  // far larger number, in place of which `passOn` takes the page's time.
  send("pointerdown", 0, now());
  send("click", 1);
  expect(clicked).toEqual(["first"]);
});
