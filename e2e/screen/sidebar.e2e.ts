/*
 * These tests exercise the sidebar: its tabs and filter, its layouts for desktop and phone, and a
 * list that renders a small part of a long set of rows. Most open the app through the fixture,
 * while the scaled-screen test launches a browser of its own. Changes come in as messages pushed
 * by the gateway, and the tests then check that rows keep their place, their DOM node or their
 * claim to a press. Gaps in the long list are measured in painted pixels.
 */
import { chromium, expect, type Page } from "@playwright/test";
import { withoutServiceWorker } from "../support/device/service-worker";
import { test } from "../support/fixture";
import { chatRow, sidebarTab } from "../support/locators";
import { signIn } from "../support/sign-in";

const titles = (page: Page) => page.locator(".sidebar .row-title");

/** Scrolls the list, and answers how many pixels of its viewport no row covers when the next frame is painted. */
function blankAfterScroll(page: Page, top: number): Promise<number> {
  // The callback runs inside the page and can't see this function's variables, so the offset is
  // handed over as an argument.
  return page.locator(".sidebar-body").evaluate(async (body, top) => {
    body.scrollTop = top;
    // A frame callback runs before its frame is painted. The timeout set within it fires
    // afterwards, so the list has had one frame, and no more, to render its rows.
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
    // A missing element counts as an empty rectangle at 0, which keeps the sums below numeric.
    const rectOf = (selector: string) => body.querySelector(selector)?.getBoundingClientRect() ?? new DOMRect();
    const view = body.getBoundingClientRect();
    const block = rectOf(".chatlist-virtual-block");
    const rows = rectOf(".chatlist-virtual-items");
    // Other rows may stand above the block, so the gap is counted from the block's top once that
    // is in view. With the view at 100 to 700, a block from 40 to 5000 and rows from 130 to 650,
    // 30 px are blank above and 50 below: 80 in all.
    const above = rows.top - Math.max(view.top, block.top);
    const below = Math.min(view.bottom, block.bottom) - rows.bottom;
    // Rows that reach past an edge give a negative number. Cutting each side at 0 keeps spare rows
    // at one end from hiding a gap at the other.
    return Math.max(0, above) + Math.max(0, below);
  }, top);
}

test("on a desktop the tabs, the filter and the rows work by mouse and keyboard", async ({ demo, openAs }) => {
  const page = await openAs(demo.anna);
  await expect(page.locator(".row-attn")).toContainText(demo.egor.id);
  await chatRow(page, demo.boris.id).click();
  await expect(page.locator(".row-sel")).toContainText("Борис");

  const search = page.getByPlaceholder("Поиск контакта");
  // The last letter makes the filter match nothing. Backspace leaves "вера " with its space, which
  // must still find the row despite the space and the small letter.
  await search.pressSequentially("вера ъ");
  await expect(page.getByText("(ничего не найдено)")).toBeVisible();
  await search.press("Backspace");
  await expect(search).toHaveValue("вера ");
  await expect(titles(page)).toHaveText([/Вера/]);
  await search.press("Escape");
  await expect(search).toHaveValue("");

  // An arrow key moves the focus alone; the selected tab changes when Enter is pressed.
  await sidebarTab(page, "Контакты").press("ArrowLeft");
  await expect(sidebarTab(page, "Каналы")).toBeFocused();
  await expect(sidebarTab(page, "Контакты")).toHaveAttribute("aria-selected", "true");
  await page.keyboard.press("Enter");
  await expect(titles(page)).toHaveText([demo.board.name]);
  await expect(page.getByRole("button", { name: "Создать канал" })).toBeVisible();
});

test("the installed app has its tabs below the header", async ({ demo, openAs }) => {
  const page = await openAs(demo.anna, {
    // The flag has to be there before the app's own scripts run, and an init script does that.
    prepare: (page) => page.addInitScript(() => Object.assign(navigator, { standalone: true })),
  });
  await expect(page.locator(".sidebar > .sidebar-tabs-standalone [role=tab]")).toHaveCount(3);
  await sidebarTab(page, "Группы").click();
  await expect(titles(page)).toHaveText([demo.group.name]);
});

test("a phone's sidebar follows a turn of the screen, and gives way to a chat", async ({ demo, openAs }) => {
  const page = await openAs(demo.anna, { phone: true });
  await sidebarTab(page, "Меню").tap();
  await expect(page.getByRole("button", { name: /Выход/ })).toBeVisible();

  await page.setViewportSize({ width: 844, height: 390 });
  await expect(page.locator(".sidebar-float-open .sidebar-tabs-desktop")).toBeVisible();
  await page.setViewportSize({ width: 390, height: 844 });
  await expect(page.locator(".sidebar-mobile-open .sidebar-tabs-mobile")).toBeVisible();

  await sidebarTab(page, "Группы").tap();
  await page.locator(".row", { hasText: demo.group.name }).tap();
  await expect(page.locator(".sidebar")).toBeHidden();
  await expect(page.locator(".nav-overlay")).toBeHidden();
});

test("the list is there at the widths between whole pixels that a scaled screen has", async ({
  anna,
  boris,
  baseURL,
  launchOptions,
}) => {
  // Playwright's own way to scale a page keeps its width whole.
  const args = [...(launchOptions.args ?? []), "--force-device-scale-factor=1.33125"];
  // The scale is a launch argument, so this needs a separate browser, which is closed when the
  // test's scope ends.
  await using browser = await chromium.launch({ ...launchOptions, args });
  // Without a fixed viewport the page follows its window, and resizing the window can give it a
  // fractional width.
  const page = await browser.newPage({ viewport: null, baseURL });
  const devtools = await page.context().newCDPSession(page);
  const { windowId } = await devtools.send("Browser.getWindowForTarget");
  await page.goto("/");
  await signIn(page, anna);
  // Pairs of the window's width and the page width that must result from it.
  for (const [width, inner] of [
    [598, 600.19],
    [923, 925.45],
  ] as const) {
    await devtools.send("Browser.setWindowBounds", { windowId, bounds: { width } });
    // visualViewport reports fractions of a pixel. One digit of precision accepts a difference
    // below 0.05.
    await expect.poll(() => page.evaluate(() => visualViewport?.width)).toBeCloseTo(inner, 1);
    // A trial click does the checks of a real one, visible, steady and not covered, but presses
    // nothing.
    await chatRow(page, boris.id).click({ trial: true });
  }
});

test("a list that failed to load is fetched again while it is shown", async ({ anna, boris, openAs }) => {
  const chunk = /tab-lists.*\.js/;
  const page = await openAs(anna, {
    async prepare(page) {
      // Requests that a service worker answers can pass by the page's routes, and the aborted
      // chunk would load after all.
      await withoutServiceWorker(page);
      await page.route(chunk, (route) => route.abort());
    },
  });
  await expect(page.getByText("Не удалось загрузить вкладку (контакты)")).toBeVisible();
  // Nothing is clicked or reloaded after this, so the row can appear only through the app's own
  // retry.
  await page.unroute(chunk);
  // On a busy machine the pauses between the attempts have grown by now.
  await expect(chatRow(page, boris.id)).toContainText("Борис", { timeout: 35_000 });
});

test("2,000 contacts scroll without a gap, and a change leaves the list where it is", async ({
  anna,
  seed,
  gateway,
  openAs,
}) => {
  // Four digits make the order by name equal to the order by number.
  const crowd = Array.from({ length: 2000 }, (_, index) => seed.user(`Контакт ${String(index).padStart(4, "0")}`));
  seed.contacts(anna, ...crowd);
  const page = await openAs(anna);
  const body = page.locator(".sidebar-body");
  await expect(titles(page).first()).toHaveText("Контакт 0000");

  const height = await body.evaluate((body) => body.scrollHeight);
  // The bound goes one step past the height, so the last offset lies beyond the end and the
  // browser cuts it to the bottom. At a height of 100,000 the last two offsets are 99,033 and
  // 102,034.
  for (let top = 0; top < height + 3001; top += 3001) expect(await blankAfterScroll(page, top)).toBe(0);
  await expect(page.getByText("Контакт 1999")).toBeInViewport();
  // The height reserved for rows not yet rendered must equal what they take once they have been.
  expect(await body.evaluate((body) => body.scrollHeight)).toBe(height);
  expect(await titles(page).count()).toBeLessThan(40);

  await blankAfterScroll(page, 64_000);
  const peer = crowd[1003] ?? anna;
  // A handle holds on to this one DOM node, where a locator would find a replacement. The count
  // has to appear in the same node, still attached.
  const row = await chatRow(page, peer.id).elementHandle();
  gateway.push(anna, { type: "unread_counts", counts: { [peer.id]: 3 } });
  await expect
    .poll(() => row?.evaluate((row) => row.isConnected && row.querySelector(".row-unread")?.textContent))
    .toBe("3");
  expect(await body.evaluate((body) => body.scrollTop)).toBe(64_000);

  // Each gets a row above the contacts.
  for (let index = 0; index < 30; index += 1) gateway.push(anna, { type: "authz_request", from: `stranger-${index}` });
  await expect(page.locator(".row-attn")).toHaveCount(30);
  expect(await blankAfterScroll(page, 64_000)).toBe(0);

  // This leaves the hundred names from 0100 to 0199. The list was scrolled far beyond their
  // height, and the last of them must be in view.
  await page.getByPlaceholder("Поиск контакта").fill("контакт 01");
  await expect(page.getByText("Контакт 0199")).toBeInViewport();
});

test("a draft and an incoming message show in their rows, and the click that commits the draft is not lost", async ({
  demo,
  seed,
  openAs,
}) => {
  const page = await openAs(demo.anna);
  const row = ({ id }: { id: string }) => chatRow(page, id);
  // The tags are part of the message, and the row must show them as plain characters.
  seed.message(demo.gleb, demo.anna, "<b>Привет</b>", { live: true });
  await expect(row(demo.gleb).locator(".row-sub")).toHaveText("<b>Привет</b>");
  await expect(row(demo.gleb).locator(".row-unread")).toBeVisible();

  await row(demo.boris).click();
  await page.getByPlaceholder("Сообщение").fill("Буду в семь");
  // This click takes the focus from the field, which turns its text into a draft, and must still
  // select the row it was aimed at.
  await row(demo.vera).click();
  await expect(row(demo.vera)).toHaveClass(/row-sel/);
  await expect(row(demo.boris).locator(".row-sub")).toHaveText("Черновик: Буду в семь");
});

test("a press that follows a move of the rows reaches the one that it was aimed at", async ({
  anna,
  seed,
  gateway,
  openAs,
}) => {
  // The calls to moveRows below take contacts from the end, 9, 8, 7 and 6, so the four rows that
  // are pressed, 0 to 3, never come online themselves.
  const crowd = Array.from({ length: 10 }, (_, index) => seed.user(`Контакт ${index}`));
  seed.contacts(anna, ...crowd);
  const page = await openAs(anna, { hasTouch: true });
  const rows = crowd.map(({ id }) => chatRow(page, id));

  /** Somebody further down comes online, so that all rows above make room. */
  async function moveRows(): Promise<void> {
    const id = crowd.pop()?.id;
    gateway.push(anna, { type: "presence_update", id, online: true });
    // The move is complete when the contact that came online is the first row of the list.
    await page.waitForFunction((id) => document.querySelector<HTMLElement>(".row")?.dataset.ctxId === id, id);
  }

  const [first, second, third, fourth] = rows;
  await first?.hover();
  await moveRows();
  // The mouse has not moved since the hover, so another row lies under it now. The press must
  // still count for the first contact.
  await page.mouse.down();
  await page.mouse.up();
  await expect(page.locator(".row-sel")).toHaveText(/Контакт 0/);

  await second?.hover();
  await moveRows();
  await page.mouse.down({ button: "right" });
  await page.mouse.up({ button: "right" });
  await expect(page.locator(".row-menu-open")).toHaveText(/Контакт 1/);
  await page.keyboard.press("Escape");

  // The position is taken before the rows move, and the tap below uses it unchanged.
  const { x = 0, y = 0 } = (await third?.boundingBox()) ?? {};
  // A thumb is as slow as its owner, who has to see the list first.
  await page.waitForTimeout(350);
  await moveRows();
  await page.touchscreen.tap(x + 100, y + 10);
  await expect(page.locator(".row-sel")).toHaveText(/Контакт 2/);

  await moveRows();
  // Here the locator finds the row's new place and moves the mouse there, so the press must follow
  // the pointer and not the row's former position.
  await fourth?.click();
  await expect(page.locator(".row-sel")).toHaveText(/Контакт 3/);
});
