/*
 * Follows a photo from one chat to another and checks what sender and receiver then see. The first
 * test uses three users: Boris's photo reaches Vera through Anna, and the gateway's record proves
 * that one message carried it. The second holds back the server's answer to an offer, which keeps
 * a new photo in the state where forwarding must be refused.
 */
import { expect } from "@playwright/test";
import { drawLandscape } from "../../dev/gateway/demo/pictures";
import { openChat } from "../support/chat";
import { shareFile } from "../support/files";
import { test } from "../support/fixture";
import { chooseFromMenu, menuItem, openMenuOn } from "../support/menus";
import { openInViewer, viewer } from "../support/viewer";

test("a forwarded photo can be opened by its receiver, and is sent once", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(anna, vera);
  await seed.picture(boris, anna, { name: "sea.jpg" });
  // A photo of the sender's own makes no album with the forwarded one.
  await seed.picture(anna, vera, { name: "own.jpg" });
  const [page, receiver] = await Promise.all([openAs(anna), openAs(vera)]);
  await openChat(page, boris);
  await chooseFromMenu(page.locator(".chat-file-preview"), "msg_forward");
  await page.getByRole("option", { name: "Вера" }).click();
  await page.getByRole("button", { name: "Отправить (1)" }).click();

  await openChat(receiver, anna);
  const forwarded = receiver.locator(".msg-ref-forward");
  await expect(forwarded).toContainText(`Переслано от ${boris.id}`);
  // The forwarded mark is already visible, so the zero means that the photo came without a text
  // bubble, not that the chat is still empty.
  await expect(receiver.locator(".msg-text")).toHaveCount(0);
  await openInViewer(receiver, "sea.jpg");
  await expect(viewer(receiver).locator(".viewer-img")).toBeVisible();
  expect(gateway.received("send")).toHaveLength(1);

  await openChat(page, vera);
  // Anna's own photo and the forwarded one make two. A second copy would make three.
  await expect(page.locator(".chat-file-preview")).toHaveCount(2);
  await expect(page.locator(".msg-ref-forward")).toBeVisible();
});

test("a photo that the server has not taken yet cannot be forwarded", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(boris, anna, "Покажешь?");
  const page = await openAs(anna);
  await openChat(page, boris);
  // Set before the photo is shared, so the offer stays unanswered while both the menu and the
  // viewer are checked.
  gateway.holdReplies("file_offer_result", anna);
  await shareFile(page, "own.jpg", "image/jpeg", await drawLandscape(1, 640, 480));
  await openMenuOn(page.locator(".chat-file-preview").last());
  await expect(menuItem(page, "msg_forward")).toBeDisabled();
  await page.keyboard.press("Escape");
  await openInViewer(page, "own.jpg");
  await expect(viewer(page).getByRole("button", { name: "Переслать" })).toBeDisabled();
});
