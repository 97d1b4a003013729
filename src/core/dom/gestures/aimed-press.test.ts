import { expect, test, vi } from "vitest";
import { buildElement } from "../build-element";
import { createAim } from "./aimed-press";

const ROW_PX = 50;

test("a click without a press, as assistive software sends it, reaches the row that it names", () => {
  const rows = ["first", "second", "third"].map((text) => buildElement("button", { type: "button" }, [text]));
  const list = buildElement("div", {}, rows);
  const clicked = vi.fn();
  for (const row of rows) {
    row.getBoundingClientRect = () => new DOMRect(0, [...list.children].indexOf(row) * ROW_PX, 100, ROW_PX);
    row.addEventListener("click", () => clicked(row.textContent));
  }
  document.body.replaceChildren(list);
  document.elementFromPoint = (_, y) => list.children[Math.floor(y / ROW_PX)] ?? null;
  createAim(list);

  function send(type: string, detail = 0): void {
    const event = new PointerEvent(type, { bubbles: true, cancelable: true, detail, clientX: 10, clientY: 10 });
    Object.defineProperty(event, "isTrusted", { value: true });
    list.firstElementChild?.dispatchEvent(event);
  }

  send("pointerdown");
  send("click", 1);
  list.append(rows[0] ?? "");
  send("click", 1);
  send("pointerdown");
  send("pointercancel");
  list.append(rows[1] ?? "");
  send("click", 1);
  expect(clicked.mock.calls).toEqual([["first"], ["second"], ["third"]]);
});
