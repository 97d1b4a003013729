import { expect, type Page } from "@playwright/test";
import type { User } from "../../../dev/gateway/data/records";
import { openChatToWrite } from "../chat";
import { lookAwayAndBack, switchTab } from "../device/visibility";
import type { Dice } from "../dice";
import { chatRow, readyChat, signInPage, statusLine, updateAnnouncement } from "../locators";
import type { TestGateway } from "../test-gateway";

interface Scene {
  gateway: TestGateway;
  dice: Dice;
  user: User;
  page: Page;
  /** Another tab of the user, which is hidden. */
  tab: Page;
  friends: User[];
  /** Calls the user, and does nothing else. */
  caller: User;
  /** Says a text of its own in a chat of the given page. */
  sayIn: (page: Page, chat: User) => Promise<void>;
}

/** What can come between the user and the work that they have begun in a chat, by name. */
export async function createInterruptions(scene: Scene) {
  const { gateway, dice, user, page, tab, friends, caller, sayIn } = scene;
  const phone = await gateway.connectAs(caller);
  const callWindow = page.locator(".modal-call");
  let calls = 0;
  let releases = 0;

  async function ring(): Promise<void> {
    await expect(readyChat(page)).toBeAttached();
    await phone.send({ type: "call_create", mode: "audio", local_id: `${++calls}`, peer: user.id });
    await expect(callWindow).toBeVisible();
  }

  const press = (name: string) => callWindow.getByRole("button", { name }).click();

  const interruptions = {
    async "a call that is declined"() {
      await ring();
      await press("Отклонить");
      await expect(callWindow).toBeHidden();
    },

    async "a call that is taken"() {
      await ring();
      await press("Принять");
      await press("Завершить");
      await expect(callWindow).toBeHidden();
    },

    "another chat": (chat: User) => sayIn(page, dice.one(friends.filter((friend) => friend !== chat))),

    /** The viewer's code is still loading, or the viewer is there, when the user goes back to their work. */
    async "a picture in another chat"(chat: User) {
      const other = dice.one(friends.filter((friend) => friend !== chat));
      await gateway.seed.picture(other, user, { live: true });
      await openChatToWrite(page, other);
      await page.locator(".chat-lines img").last().click();
      await chatRow(page, chat.id).click();
    },

    async "a page"() {
      // The first key would only put the announcement aside.
      await expect(updateAnnouncement(page)).toBeHidden();
      await page.keyboard.press(dice.one(["F1", "F2", "F7"]));
      await expect(page.locator(".page")).toBeVisible();
    },

    async "a release"() {
      const latest = `99.0.${++releases}`;
      await expect(readyChat(page)).toBeAttached();
      gateway.push(user, { type: "update_required", latest });
      await expect(statusLine(page)).toContainText(latest);
    },

    async "an outage"() {
      const end = gateway.goDown();
      await expect(readyChat(page)).toHaveCount(0);
      end();
    },

    "a look at another app": () => lookAwayAndBack(page),

    async "a slow return"() {
      const admit = gateway.holdReplies("auth_ok", user);
      await lookAwayAndBack(page);
      if (dice.either(true, false)) {
        // The sign-in page does not come over a text that is being written.
        await page.locator(":focus, body").last().blur();
        await expect(signInPage(page)).toBeVisible();
      }
      admit();
    },

    async "another tab"() {
      await switchTab(page, tab);
      await sayIn(tab, dice.one(friends));
      await switchTab(tab, page);
    },
  };

  return Object.entries(interruptions);
}
