import { expect, type Page } from "@playwright/test";
import type { User } from "../../../dev/gateway/data/records";
import { chatRow, readyChat, signInPage } from "../locators";
import { PASSWORD } from "../test-gateway";

/** Frequent drops stretch the client's wait before it reconnects to half a minute. */
export const RECOVERY_MS = 60_000;
const STEP_MS = 3000;

/** A user at one tab, with the chat with `peer` open. The page is replaced when the tab is closed. */
export interface Seat {
  user: User;
  peer: User;
  page: Page;
}

const composer = ({ page }: Seat) => page.locator(".input-wrap .composer-field textarea");

export async function whenOnline(seat: Seat): Promise<void> {
  await expect(readyChat(seat.page)).toBeVisible({ timeout: RECOVERY_MS });
  await expect(composer(seat)).toBeEnabled({ timeout: RECOVERY_MS });
}

/**
 * Gets from a freshly loaded page to the chat. A fault can undo a sign-in, and another tab's sign-in may take the form
 * away at any moment, so the user may have to try again. The chat must open at the first click.
 */
export async function takeSeat(seat: Seat): Promise<void> {
  const { page, peer } = seat;
  const form = signInPage(page);
  const row = chatRow(page, peer.id).first();
  await expect(page.locator(".boot")).toBeHidden({ timeout: RECOVERY_MS });
  await expect(async () => {
    if (await form.isVisible()) {
      await page.locator("#auth-pw").fill(PASSWORD, { timeout: STEP_MS });
      await form.locator("button[type=submit]").click({ timeout: STEP_MS });
    }
    await expect(row).toBeVisible({ timeout: STEP_MS });
  }).toPass({ timeout: RECOVERY_MS });
  await row.click();
  await whenOnline(seat);
}

/** The client has taken a text once it empties the composer. While the connection is down, the user tries again. */
export async function say(seat: Seat, text: string): Promise<void> {
  const field = composer(seat);
  do {
    // What is typed while the connection is down becomes a draft, and so appears in the user's other tab.
    await whenOnline(seat);
    await field.fill(text, { timeout: RECOVERY_MS });
    await field.press("Enter");
  } while (await field.inputValue());
}

export function isLeader({ page }: Seat): Promise<boolean> {
  return page.evaluate(() => Reflect.get(globalThis, "__tolvira_net_role") === "leader");
}

/** The drawn lines by their place in the chat, each as its server id and its "№…" mark. */
function drawnLines({ page }: Seat): Promise<[number, string][]> {
  return page
    .locator(".chat-lines > [data-msg-idx]")
    .evaluateAll((lines) =>
      lines.map((line): [number, string] => [
        Number(line.dataset.msgIdx),
        `${line.dataset.msgId} ${line.textContent.match(/№\d+\./)}`,
      ]),
    );
}

export async function readLastLines(seat: Seat, count: number): Promise<string[]> {
  return (await drawnLines(seat)).slice(-count).map(([, line]) => line);
}

function scrollBy({ page }: Seat, screens: number): Promise<boolean> {
  return page.locator(".chat-host").evaluate(async (host, by) => {
    host.dispatchEvent(new WheelEvent("wheel", { deltaY: by }));
    host.scrollTop += by * host.clientHeight;
    await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
    return host.scrollHeight - host.clientHeight - host.scrollTop < 2;
  }, screens);
}

/** Pages up to the chat's first line, and reads down from there: a long chat is never drawn whole. */
export async function readAllLines(seat: Seat, firstLine: string): Promise<string[]> {
  await expect(async () => {
    await scrollBy(seat, 1);
    await scrollBy(seat, -1000);
    expect((await drawnLines(seat))[0]).toEqual([0, firstLine]);
  }).toPass({ timeout: RECOVERY_MS, intervals: [250] });

  const lines: string[] = [];
  await expect(async () => {
    const isAtEnd = await scrollBy(seat, 0);
    for (const [index, line] of await drawnLines(seat)) lines[index] = line;
    const isGapless = Object.keys(lines).length === lines.length;
    await scrollBy(seat, isGapless ? 3 : -3);
    expect(isAtEnd && isGapless && !(await hasUndrawnEnd(seat))).toBe(true);
  }).toPass({ timeout: RECOVERY_MS, intervals: [50] });
  return lines;
}

function hasUndrawnEnd({ page }: Seat): Promise<boolean> {
  return page.locator('[data-virtual-spacer="bottom"]').isVisible();
}
