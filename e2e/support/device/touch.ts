import type { Page } from "@playwright/test";

const STEPS_PER_MOVE = 6;

/** Puts a real finger on the screen: the browser decides about scrolling, menus and clicks as on a phone. */
export async function putFinger(page: Page, x: number, y: number) {
  const session = await page.context().newCDPSession(page);
  const point = { x, y };
  await session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [point] });

  async function moveBy(dx: number, dy = 0): Promise<void> {
    for (let step = 0; step < STEPS_PER_MOVE; step++) {
      point.x += dx / STEPS_PER_MOVE;
      point.y += dy / STEPS_PER_MOVE;
      await session.send("Input.dispatchTouchEvent", { type: "touchMove", touchPoints: [point] });
    }
  }

  return { moveBy, lift: () => session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] }) };
}
