/*
 * Checks that invitations and join requests offer their buttons for as long as they are open, and
 * that one action answers only one of them. Further connections play the owner, the strangers and
 * Anna's other device, while the page under test is watched through the number of buttons left.
 * The steps of the first test build on each other: its invitations go from 2 to 1, then to 0, and
 * back to 1.
 */
import { expect } from "@playwright/test";
import { openChat } from "../support/chat";
import { test } from "../support/fixture";
import { chatRow, sidebarTab, statusLine } from "../support/locators";
import { chooseFromMenu } from "../support/menus";
import { reloadAs } from "../support/sign-in";

test("an invitation can be answered for as long as it is open, and once", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  // Both are seeded with Boris alone, so Anna is still an outsider who can be invited.
  const board = seed.board("Новости", [boris]);
  const group = seed.group("Дача", [boris]);
  const page = await openAs(anna);
  const owner = await gateway.connectAs(boris);
  await owner.send({ type: "board_invite", board_id: board.id, members: [anna.id] });
  await owner.send({ type: "group_add", group_id: group.id, members: [anna.id] });
  await openChat(page, boris);
  const answers = page.locator(".invite-actions");
  await expect(answers).toHaveCount(2);

  await test.step("clearing the chat leaves its buttons", async () => {
    await (await gateway.connectAs(anna)).send({ type: "chat_clear", peer: boris.id });
    gateway.push(anna, { type: "chat_cleared", ok: true, peer: boris.id });
    // Waits for the clearing to show, since a count of 2 taken earlier would prove nothing.
    await expect(statusLine(page)).toContainText("История очищена");
    await expect(answers).toHaveCount(2);
  });

  await test.step("answered on another device, it can be declined once after a reload", async () => {
    const phone = await gateway.connectAs(anna);
    await phone.send({ type: "group_invite_response", group_id: group.id, accept: false });
    await reloadAs(page, anna);
    await openChat(page, boris);
    // The phone's refusal has not removed the card from the reloaded page, so its button must
    // still work and take the count from 2 to 1.
    await page.locator(".invite-card", { hasText: "Дача" }).getByRole("button", { name: "Отклонить" }).click();
    await expect(answers).toHaveCount(1);
  });

  await test.step("a refused answer is taken back", async () => {
    // With the request lost, the gateway gives no answer of its own. The buttons vanish on the
    // click alone, and the refusal pushed below is what brings them back.
    gateway.loseRequest("board_invite_response");
    await answers.getByRole("button", { name: "Вступить" }).click();
    await expect(answers).toHaveCount(0);
    gateway.push(anna, { type: "board_invite_response_result", ok: false, board_id: board.id, reason: "rate_limited" });
    await expect(answers).toHaveCount(1);
  });
});

test("a double click lets one person into a group, not the next one too", async ({ anna, seed, gateway, openAs }) => {
  const group = seed.group("Дача", [anna]);
  const page = await openAs(anna);
  for (const name of ["Вера", "Глеб"]) {
    const stranger = await gateway.connectAs(seed.user(name));
    await stranger.send({ type: "group_join_request", group_id: group.id });
  }
  await sidebarTab(page, "Группы").click();
  await chooseFromMenu(chatRow(page, group.id), "group_profile");
  const accept = page.getByRole("button", { name: "Принять" });
  await expect(accept).toHaveCount(2);
  // Both clicks land on the same spot, where the next person's button may have moved once the
  // first is accepted. One request must remain and one response be sent; a second click that
  // counted would leave 0 and send 2.
  await accept.first().dblclick({ delay: 40 });
  await expect(accept).toHaveCount(1);
  expect(gateway.received("group_join_response")).toHaveLength(1);
});
