/*
 * Checks that text typed into the profile and group forms survives whatever the server sends in
 * the meantime. The usual pattern is to hold back one kind of reply, save, wait until the gateway
 * has the request, type something more and only then release the reply. That order makes the race
 * certain instead of leaving it to timing. One test uses no held reply and instead presses undo
 * and redo across two groups.
 */
import { expect, type Page } from "@playwright/test";
import { openChat, openChatToWrite } from "../support/chat";
import { test } from "../support/fixture";
import { statusLine } from "../support/locators";
import { openPage } from "../support/pages";
import { openTab } from "../support/sign-in";

/**
 * Without the exact match, a button whose name merely contains this word would be found too.
 */
const save = (page: Page) => page.locator(".page").getByRole("button", { name: "Сохранить", exact: true });

test("a saved profile takes nothing from what is typed since, here or in another tab", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(boris, anna, "Привет");
  const page = await openAs(anna);
  const other = await openTab(page, anna);
  for (const tab of [page, other]) await openPage(tab, "F2", "Профиль");
  await other.getByLabel("Статус").fill("В отпуске");
  // Moves the focus away, so the unsaved status has to survive as a draft and not just because its
  // field is being edited.
  await other.getByLabel("Имя").click();

  await page.bringToFront();
  await page.getByLabel("Логин (@name)").fill("anna_p");
  // Held before the click, or the answer could arrive before the next field is typed.
  const answer = gateway.holdReplies("profile_set_result", anna);
  await save(page).click();
  // Once the request is in, the text typed next can't be part of what was saved.
  await gateway.waitFor("profile_set", anna);
  await page.getByLabel("О себе").fill("Рисую карты");
  await page.getByLabel("Имя").click();
  answer();
  // The login was typed without "@", so its appearance shows that the answer has been applied;
  // only then do the checks on the unsaved texts mean anything.
  await expect(page.getByLabel("Логин (@name)")).toHaveValue("@anna_p");
  await expect(page.getByLabel("О себе")).toHaveValue("Рисую карты");
  await expect(other.getByLabel("Логин (@name)")).toHaveValue("@anna_p");
  await expect(other.getByLabel("Статус")).toHaveValue("В отпуске");

  // The profile comes anew with every sign-in, whatever is on the screen.
  await openChat(page, boris);
  // Counted before the sockets drop, so a larger number can only come from the new sign-in.
  const asked = gateway.received("profile_get", anna).length;
  gateway.dropSockets(anna);
  await expect.poll(() => gateway.received("profile_get", anna).length).toBeGreaterThan(asked);
  await openPage(page, "F2", "Профиль");
  await expect(page.getByLabel("О себе")).toHaveValue("Рисую карты");
});

test("what was written about one group can't be called back into the description of the next", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const [first, second] = [seed.group("Дача", [anna, boris]), seed.group("Школа", [anna, boris])];
  const page = await openChatToWrite(await openAs(anna), first);
  await page.locator(".chat-info-btn").click();
  const description = page.getByLabel("Описание");
  await description.click();
  await page.keyboard.type("key 17");
  await openChatToWrite(page, second);
  await description.click();
  await page.keyboard.type("5B");
  // The two texts took 6 + 2 = 8 keystrokes, so 12 undos go past everything typed even if each key
  // is its own step, and 12 redos must then bring back "5B" alone.
  for (const key of ["ControlOrMeta+z", "ControlOrMeta+Shift+z"]) {
    for (let times = 0; times < 12; times++) await page.keyboard.press(key);
  }
  await expect(description).toHaveValue("5B");
});

test("a saved description takes nothing from what is typed since, and no rules are saved before it is known", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Дача", [anna, boris]);
  group.description = "Дом у реки";
  seed.message(boris, group, "Привет");
  // With the list and the details both held, the page knows the group only from the event pushed
  // below, which carries no description. The list is not released in this test.
  gateway.holdReplies("groups", anna);
  const tellDetails = gateway.holdReplies("group_info_result", anna);
  const page = await openAs(anna);
  gateway.push(anna, { type: "group_added", group: { id: group.id, name: "Дача", owner_id: anna.id } });
  await openChat(page, group);
  await page.locator(".chat-info-btn").click();
  const description = page.getByLabel("Описание");
  const rules = page.getByLabel("Правила");
  await rules.click();
  await page.keyboard.type("Тихо");
  // The description has not arrived yet, so a save now could not tell an empty one from one still
  // unknown.
  await expect(save(page)).toBeDisabled();
  tellDetails();
  await expect(description).toHaveValue("Дом у реки");

  await rules.fill("Тихо после десяти");
  const answer = gateway.holdReplies("group_set_info_result", anna);
  await save(page).click();
  await gateway.waitFor("group_set_info", anna);
  await description.fill("Дом у самой реки");
  // Takes the focus off the description, so the answer finds it changed but no longer being
  // edited.
  await rules.click();
  answer();
  await expect(statusLine(page)).toHaveText("Информация чата обновлена");
  await expect(description).toHaveValue("Дом у самой реки");
  await save(page).click();
  // The gateway saves into the seeded object itself, so polling it shows when the second save has
  // landed with both texts.
  await expect.poll(() => [group.description, group.rules]).toEqual(["Дом у самой реки", "Тихо после десяти"]);
});
