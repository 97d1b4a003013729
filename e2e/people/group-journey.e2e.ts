/*
 * Plays one long story on three browser pages signed in at once, where what one person does is
 * checked on the others' screens as well as their own. The steps share state and must run in
 * order: the group is found as "Дача" until it is renamed and as "Баня" afterwards, and chats and
 * panels opened in one step are still relied on in later ones. The small locator helpers take the
 * page as an argument, so the same lookup serves all three people.
 */
import { expect, type Page } from "@playwright/test";
import type { User } from "../../dev/gateway/data/records";
import { say } from "../support/chat";
import { test } from "../support/fixture";
import { chatRow, sidebarTab, statusLine } from "../support/locators";
import { chooseFromMenu } from "../support/menus";
import { openPage } from "../support/pages";

const chat = (page: Page) => page.locator(".chat-host");
const rowOf = (page: Page, name: string) => page.locator(".sidebar .row", { hasText: name });
/**
 * Text alone matches any sidebar row that contains the name; the second condition keeps only group
 * rows.
 */
const groupRow = (page: Page, name: string) => rowOf(page, name).and(page.locator('[data-ctx-kind="group"]'));
const member = (page: Page, { id }: User) => page.locator(`.right-col [data-member-id="${id}"]`);
const confirm = (page: Page) => page.locator(".modal .btn-danger").click();

async function openGroup(page: Page, name: string): Promise<void> {
  await sidebarTab(page, "Группы").click();
  await groupRow(page, name).click();
}

/**
 * Enter turns the typed id into a chip, and the wait holds the caller back from submitting until
 * that chip is marked ok. The count is exactly 1, so this works for the first member put into a
 * field; a second call on the same open form would find 2 and fail.
 */
async function addMemberChip(page: Page, field: string, user: User): Promise<void> {
  await page.locator(`#${field}-entry`).fill(user.id);
  await page.keyboard.press("Enter");
  await expect(page.locator(`#${field}-chips > [data-status="ok"]`)).toHaveCount(1);
}

test("three users meet, and run a group from its creation to its end", async ({ anna, boris, seed, openAs }) => {
  // Triples the timeout, since three pages go through the whole story in a single test.
  test.slow();
  const vera = seed.user("Вера", { handle: "@vera" });
  const [owner, friend, newcomer] = [await openAs(anna), await openAs(boris), await openAs(vera)];

  await test.step("Anna asks for Vera's contact, and Vera accepts", async () => {
    await openPage(owner, "F3", "Поиск");
    // These keys go to whatever has the focus, so opening the page must already have put it in the
    // search field.
    await owner.keyboard.type("@vera");
    await owner.getByRole("button", { name: "Запросить контакт" }).click();
    await expect(statusLine(newcomer)).toHaveText(`Входящий запрос: ${anna.id}`);

    await sidebarTab(newcomer, "Контакты").click();
    await chatRow(newcomer, anna.id).first().click();
    await chat(newcomer).getByRole("button", { name: "Принять" }).click();
    await expect(rowOf(newcomer, "Анна")).toBeVisible();
    // Accepting has to add the contact on both sides, so Anna's list is checked as well as Vera's.
    await sidebarTab(owner, "Контакты").click();
    await expect(rowOf(owner, "Вера")).toBeVisible();
  });

  await test.step("she creates a group with Boris", async () => {
    await openPage(owner, "F5", "Создать чат");
    await owner.keyboard.type("Дача");
    await addMemberChip(owner, "group-members", boris);
    await owner.locator(".page-create .btn-primary").click();
    await openGroup(owner, "Дача");
    await say(owner, "Едем в субботу");
    await openGroup(friend, "Дача");
    await expect(chat(friend)).toContainText("Едем в субботу");
  });

  await test.step("she invites Vera, who joins", async () => {
    await chooseFromMenu(groupRow(owner, "Дача"), "group_add_members");
    await addMemberChip(owner, "members-add", vera);
    await owner.locator(".modal .btn-primary").click();
    // Vera does not navigate here: the invitation is expected in the chat with Anna, which she
    // opened to accept the contact request.
    await chat(newcomer).getByRole("button", { name: "Вступить" }).click();
    await openGroup(newcomer, "Дача");
    await say(newcomer, "Я с вами");
    for (const page of [owner, friend]) await expect(chat(page)).toContainText("Я с вами");
  });

  await test.step("a new name reaches everybody", async () => {
    await chooseFromMenu(groupRow(owner, "Дача"), "group_rename");
    const name = owner.locator("#rename-name");
    await name.fill("Баня");
    await name.press("Enter");
    for (const page of [owner, friend, newcomer]) await expect(groupRow(page, "Баня")).toBeVisible();
  });

  await test.step("Boris is barred from writing, and then removed", async () => {
    // Opens the member list in the right column, which the checks on Boris and later on Vera read
    // without opening it again.
    await owner.locator(".chat-info-btn").click();
    await member(owner, boris).getByText("Запретить писать").click();
    // The button's caption "Запретить писать" does not contain "Запрет писать", so only the new
    // mark on the member can satisfy this.
    await expect(member(owner, boris)).toContainText("Запрет писать");
    // Boris still has the group open from the second step, so the ban has to reach a composer
    // already on his screen.
    await expect(friend.getByPlaceholder("Вам запрещено писать в чате")).toBeDisabled();

    await member(owner, boris).getByText("Удалить").click();
    await confirm(owner);
    await expect(statusLine(friend)).toContainText("Удалены из чата: Баня");
    await expect(groupRow(friend, "Баня")).toBeHidden();
    await expect(chat(friend)).not.toContainText("Я с вами");
    await expect(member(owner, boris)).toBeHidden();
  });

  await test.step("Vera leaves, and Anna disbands the group", async () => {
    // A hidden check also passes for an element that was never there. Seeing Vera in the list
    // first makes her later absence mean that she left.
    await expect(member(owner, vera)).toBeVisible();
    await chooseFromMenu(groupRow(newcomer, "Баня"), "group_leave");
    await confirm(newcomer);
    await expect(groupRow(newcomer, "Баня")).toBeHidden();
    await expect(member(owner, vera)).toBeHidden();

    await chooseFromMenu(groupRow(owner, "Баня"), "group_disband");
    await confirm(owner);
    await expect(statusLine(owner)).toContainText("Чат удалён");
    await expect(groupRow(owner, "Баня")).toBeHidden();
    await expect(owner.locator(".right-col .page")).toContainText("Гость");
  });

  await test.step("Boris tries a board of his own, and reads why the server refuses it", async () => {
    await openPage(friend, "F6", "Создать доску");
    await friend.keyboard.type("Моя баня");
    // Vera has held this handle since she was seeded, so a board asking for it collides with a
    // user and the form stays open with the reason.
    await friend.locator("#board-handle").fill("@vera");
    await friend.locator(".page-create .btn-primary").click();
    await expect(friend.locator(".page-warn")).toContainText("Хэндл уже занят");
  });
});
