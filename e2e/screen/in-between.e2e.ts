// What is seen on the way from one state of the screen to the next, for a frame or two.
import { expect, type Page } from "@playwright/test";
import { openChat, openChatToWrite, sendButton } from "../support/chat";
import { withoutServiceWorker } from "../support/device/service-worker";
import { fileRow, shareFile } from "../support/files";
import { test } from "../support/fixture";
import { sidebarTab } from "../support/locators";

test("a phone's list is there as soon as the chat has gone", async ({ anna, boris, seed, openAs }) => {
  seed.message(boris, anna, "Привет");
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  // The click and the measurement run inside the page, one frame apart. A round trip to the test
  // would take longer than the moment in question, and a list still sliding in would have ended by
  // then.
  const left = await page.getByRole("button", { name: "Назад к списку" }).evaluate(async (button: HTMLElement) => {
    button.click();
    await new Promise(requestAnimationFrame);
    return document.querySelector(".sidebar")?.getBoundingClientRect().left;
  });
  expect(left).toBe(0);
});

test("the send button's arrow stays in sight when a text begins and when it is sent", async ({
  anna,
  boris,
  openAs,
}) => {
  const page = await openChatToWrite(await openAs(anna), boris);
  // The arrow takes the button's text colour, so it cannot be seen while that equals the
  // background. The button is looked at one frame after each change, when a colour transition
  // would have barely begun.
  const isArrowSeen = await sendButton(page).evaluate(async (button: HTMLElement) => {
    async function isSeen(): Promise<boolean> {
      await new Promise(requestAnimationFrame);
      const { color, backgroundColor } = getComputedStyle(button);
      return color !== backgroundColor;
    }
    // insertText types into the field that has the focus and fires its input event, so the page
    // reacts as it does to a key.
    document.execCommand("insertText", false, "П");
    const seen = [await isSeen()];
    button.click();
    return [...seen, await isSeen()];
  });
  expect(isArrowSeen).toEqual([true, true]);
});

for (const reducedMotion of ["no-preference", "reduce"] as const) {
  test(`what stands in for a page is seen only if that is slow (motion: ${reducedMotion})`, async ({
    anna,
    openAs,
  }) => {
    // The promise's executor runs at once and replaces this empty function, so deliver releases
    // the route from then on.
    let deliver = () => {};
    const held = new Promise<void>((resolve) => {
      deliver = resolve;
    });
    const page = await openAs(anna, {
      phone: true,
      reducedMotion,
      async prepare(page) {
        await withoutServiceWorker(page);
        // The page's code is held back until deliver is called, which makes the loading as slow as
        // the test wants.
        await page.route(/profile-page-/, (route) => held.then(() => route.continue()));
      },
    });
    await sidebarTab(page, "Меню").tap();
    const isSeenAtOnce = await page.getByRole("button", { name: /^Профиль/ }).evaluate(async (row: HTMLElement) => {
      row.click();
      await new Promise(requestAnimationFrame);
      return document.querySelector(".page-loading-text")?.checkVisibility({ visibilityProperty: true });
    });
    expect(isSeenAtOnce).toBe(false);

    const standIn = page.getByText("Загрузка страницы…");
    await expect(standIn).toBeVisible();
    deliver();
    await expect(standIn).toBeHidden();
  });
}

/** Notes, in every frame, how tall the file's card is and where its buttons are. */
function watchCard(page: Page) {
  // A handle keeps the set alive in the page, where it goes on growing while the test acts. It is
  // read at the end.
  return page.evaluateHandle(() => {
    const shapes = new Set<string>();
    function look(): void {
      const card = document.querySelector(".msg-body:has(.file-row)");
      // The card comes first and its buttons follow, so a button that moves, appears or goes
      // changes the string and adds a shape. Equal frames add nothing, as a set holds a string
      // once.
      const parts = card ? [card, ...card.querySelectorAll(".file-action")] : [];
      const places = parts.map((part) => part.getBoundingClientRect()).map(({ x, y, height }) => [x, y, height]);
      if (card) shapes.add(places.join(" "));
      requestAnimationFrame(look);
    }
    look();
    return shapes;
  });
}

for (const [name, type] of [
  ["report.pdf", "application/pdf"],
  ["voice_5.webm", "audio/webm"],
] as const) {
  test(`the card of ${name} keeps its shape, whatever becomes of the file`, async ({
    anna,
    boris,
    seed,
    gateway,
    openAs,
  }) => {
    seed.messages(anna, boris, 20);
    const [sender, receiver] = await Promise.all([openAs(anna, { phone: true }), openAs(boris)]);
    await Promise.all([openChat(sender, boris), openChat(receiver, anna)]);
    // Watching starts before the file is shared, so the card's first frame is counted too.
    const watched = await Promise.all([sender, receiver].map(watchCard));

    gateway.loseRequest("file_offer");
    await shareFile(sender, name, type, Buffer.alloc(200_000));
    const offer = await gateway.waitFor("file_offer");
    // The lost offer gets its refusal by hand, with the offer's own fields sent back so that the
    // sender can match it. The retry then goes through as usual.
    gateway.push(anna, { ...offer, type: "file_offer_result", ok: false, reason: "too_many_offers" });
    await fileRow(sender, name).getByRole("button", { name: "Повторить" }).click();
    await expect(fileRow(sender, name)).toContainText("Приняли");
    await expect(fileRow(receiver, name)).toContainText("Готово");

    // One shape means that the card never changed on either side. An empty set would fail as well,
    // so a card that was never seen does not pass.
    for (const shapes of watched) expect(await shapes.evaluate((seen) => [...seen])).toHaveLength(1);
  });
}
