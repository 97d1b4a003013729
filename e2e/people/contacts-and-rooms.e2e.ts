/*
 * Each test seeds its data before Anna's page opens, then changes a membership, a name or a
 * history and checks what her sidebar, status line and messages show. A change arrives in one of
 * two ways: pushed to Anna as a ready event, or sent over a separate connection as Boris or Anna,
 * so that the gateway handles the request itself. The page learns of either asynchronously, so the
 * page checks are awaited and retry until they hold.
 */
import { expect, type Page } from "@playwright/test";
import { openChat } from "../support/chat";
import { test } from "../support/fixture";
import { chatRow, line, sidebarTab, statusLine } from "../support/locators";
import { reloadAs } from "../support/sign-in";

const sidebar = (page: Page) => page.locator(".sidebar");

test("a contact's picture is fetched at sign-in, and their new name shows at once", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  await seed.avatar(boris);
  const page = await openAs(anna);
  await expect(sidebar(page).locator('.avatar[style*="data:image/jpeg"]').first()).toBeVisible();

  gateway.push(anna, { type: "profile_updated", id: boris.id, display_name: "Борис Николаевич" });
  await expect(sidebar(page).getByText("Борис Николаевич").first()).toBeVisible();
});

test("a member sees the group renamed, and loses it on being removed", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Дача", [boris, anna]);
  const page = await openAs(anna);
  const owner = await gateway.connectAs(boris);
  await sidebarTab(page, "Группы").click();
  await expect(sidebar(page).getByText("Дача")).toBeVisible();

  await owner.send({ type: "group_rename", group_id: group.id, name: "Баня" });
  await expect(sidebar(page).getByText("Баня")).toBeVisible();

  await owner.send({ type: "group_remove", group_id: group.id, members: [anna.id] });
  await expect(statusLine(page)).toContainText("Удалены из чата: Баня");
  await expect(sidebar(page).getByText("Баня")).toBeHidden();
});

for (const isAway of [false, true])
  test(`who loses a board ${isAway ? "in an outage" : "before their eyes"} and soon comes back finds what was posted meanwhile`, async ({
    anna,
    boris,
    seed,
    gateway,
    openAs,
  }) => {
    const board = seed.board("Новости", [boris, anna]);
    for (const chat of [board, anna]) seed.message(boris, chat, "Привет");
    const page = await openAs(anna);
    // Leaves the board and opens it again, so it is the chat on screen when Anna is removed.
    for (const chat of [board, boris, board]) await openChat(page, chat);

    const owner = await gateway.connectAs(boris);
    // During an outage the removal is sent before the page can hear of it, and the returned
    // function ends the outage. Otherwise a function that does nothing keeps the steps the same
    // for both cases.
    const comeBack = isAway ? gateway.goDown() : () => {};
    await owner.send({ type: "board_remove", board_id: board.id, members: [anna.id] });
    comeBack();
    // The board must be gone from the page before anything is posted, or the post would not fall
    // into the time Anna was out.
    await expect(chatRow(page, board.id)).toBeHidden({ timeout: 15_000 });
    seed.message(boris, board, "Пока тебя не было");
    await owner.send({ type: "board_add", board_id: board.id, members: [anna.id] });

    await openChat(page, board);
    await expect(line(page, "Пока тебя не было")).toBeVisible();
  });

test("a group's history is cleared for every member, and a reload does not bring it back", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Дача", [boris, anna]);
  seed.messages(boris, group, 3);
  const page = await openAs(anna);
  await openChat(page, group);

  const member = await gateway.connectAs(anna);
  await member.send({ type: "room_clear", room: group.id });
  // Matching against an array checks its length too: exactly one reply, and a refusal, because
  // Anna is a member and not the owner.
  expect(member.received("room_cleared")).toMatchObject([{ ok: false }]);

  await (await gateway.connectAs(boris)).send({ type: "room_clear", room: group.id });
  await expect(statusLine(page)).toHaveText(`История очищена: ${group.id}`);
  await expect(page.locator(".msg-text")).toHaveCount(0);

  seed.message(boris, group, "С чистого листа");
  await reloadAs(page, anna);
  await openChat(page, group);
  // The list must match whole, so if the 3 cleared messages came back there would be 4 texts and
  // the check would fail.
  await expect(page.locator(".msg-text")).toHaveText(["С чистого листа"]);
});
