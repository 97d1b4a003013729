/*
 * Checks that a page catches up on what it missed, either while its tab was hidden or when its
 * connection was lost. In both cases the usual way of learning is cut off first, so what appears
 * afterwards has to come from the refresh on return.
 */
import { expect } from "@playwright/test";
import { composer, openChat, openChatToWrite } from "../support/chat";
import { setTabHidden } from "../support/device/visibility";
import { test } from "../support/fixture";
import { chatRow } from "../support/locators";

test("after a return, the page or panel that is open says what has changed meanwhile", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(boris, anna, "Привет");
  const page = await openAs(anna);
  const friend = await gateway.connectAs(boris);
  // The change is awaited while the tab is hidden, so it is complete before the page becomes
  // visible again.
  const away = async (happen: () => Promise<unknown>) => {
    await setTabHidden(page, true);
    await happen();
    await setTabHidden(page, false);
  };
  const profile = { type: "profile_set", display_name: "Борис", handle: "@boris", status: null } as const;

  await openChat(page, boris);
  await chatRow(page, boris.id).locator(".avatar").click();
  const contactPage = page.locator(".page-user");
  await expect(contactPage).toBeVisible();
  await away(() => friend.send({ ...profile, bio: "Переехал в Казань" }));
  await expect(contactPage).toContainText("Переехал в Казань");

  await page.keyboard.press("F3");
  const field = page.locator(".page-search .page-form input");
  // The first search is dropped on its way, and the wait below proves it was sent. Any result must
  // therefore come from a search repeated after the return.
  gateway.loseRequest("search", anna);
  await field.fill("@boris");
  await gateway.waitFor("search", anna);
  await away(() => friend.send({ ...profile, bio: null }));
  await expect(page.locator(".page-search .row", { hasText: boris.id }).first()).toBeVisible();
});

test("a group whose creation is confirmed by nothing but the list after a return closes its form", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const page = await openAs(anna);
  await openChatToWrite(page, boris);
  await page.keyboard.press("F5");
  const name = page.locator("#group-name");
  await name.fill("Дача");
  // Set before Enter so that no reply confirms the group, and lifted once the request is in, so
  // that the reconnected page can receive its list.
  const stop = gateway.jam(anna, "replies");
  await name.press("Enter");
  await gateway.waitFor("group_create", anna);
  stop();

  gateway.dropSockets(anna);
  await expect(name).toBeHidden();
  // One room means that the reconnect did not create the group a second time.
  expect(gateway.db.rooms.size).toBe(1);
  // Typed as if the user had not noticed the form closing: the keys must not end up in the message
  // composer.
  await page.keyboard.type("Всем привет");
  await expect(composer(page)).toBeEmpty();
});
