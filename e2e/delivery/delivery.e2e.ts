/*
 * Drives real browser tabs against a test gateway that can lose a request or a reply, fall silent,
 * go down or cut its sockets. A test signs in, opens a chat, arms the failure, writes, and then
 * lets the connection recover. The outcome is read in three places: the messages the gateway
 * stored, the user's outbox in the page's localStorage, and the number of lines on screen. An
 * outbox of "{}" is the usual sign that sending has ended, so the checks that do not poll come
 * after it.
 */
import { expect, type Page } from "@playwright/test";
import type { User } from "../../dev/gateway/data/records";
import { composer, openChat, openChatToWrite, say, sendButton } from "../support/chat";
import { killTab } from "../support/device/crash";
import { withLocksRefused, withoutLocks } from "../support/device/locks";
import { waitForWorker, withoutServiceWorker } from "../support/device/service-worker";
import { fillStorage } from "../support/device/storage";
import { test } from "../support/fixture";
import { chatRow, line, statusLine } from "../support/locators";
import { chooseFromMenu } from "../support/menus";
import { openTab, reloadAs } from "../support/sign-in";
import type { TestGateway } from "../support/test-gateway";

/**
 * The list keeps the order of the gateway's message map, so toEqual checks the order as well as
 * the number: a message stored twice would be an additional entry.
 */
const storedTexts = (gateway: TestGateway) => [...gateway.db.messages.values()].map(({ text }) => text);
/**
 * The key goes in as an argument because the callback runs in the browser and cannot see the
 * test's variables. A key that was never written gives null, so polling for "{}" also demands that
 * the outbox was once saved.
 */
const storedOutbox = (page: Page, { id }: User) =>
  page.evaluate((key) => localStorage.getItem(key), `tolvira_outbox_v1:${id}`);

test("after a broken connection, the message that arrived is not repeated and the lost one is", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const page = await openAs(anna);
  await openChatToWrite(page, boris);
  // The gateway stores this message but its reply is lost, so the page cannot tell it from one
  // that never arrived. The poll below proves that it is stored before the next failure is armed.
  gateway.loseReply("message_queued");
  await say(page, "дошло");
  await expect.poll(() => storedTexts(gateway)).toEqual(["дошло"]);
  gateway.loseRequest("send");
  await say(page, "потерялось");
  // A lost request still counts as received, so a count of two shows that the second send has left
  // the page. Dropping the sockets earlier could cut it off before it is lost in the intended way.
  await expect.poll(() => gateway.received("send").length).toBe(2);
  gateway.dropSockets();

  await expect.poll(() => storedOutbox(page, anna), { timeout: 15_000 }).toBe("{}");
  expect(storedTexts(gateway)).toEqual(["дошло", "потерялось"]);
  for (const text of storedTexts(gateway)) await expect(line(page, text)).toHaveCount(1);
});

test("a text that is taken back too late returns, and can then be deleted for everybody", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const page = await openChatToWrite(await openAs(anna), boris);
  // The reply is held until answer() is called. Until then the message is unconfirmed in the page,
  // which is when its menu offers "msg_delete_local".
  const answer = gateway.holdReplies("message_queued");
  await say(page, "Люблю тебя");
  await chooseFromMenu(line(page, "Люблю тебя"), "msg_delete_local");
  await expect(line(page, "Люблю тебя")).toBeHidden();
  await expect(statusLine(page)).toHaveText("Удалено у вас");
  answer();
  await expect(statusLine(page)).toBeEmpty();
  // The menu can be opened on this line only if the late reply has brought the hidden text back.
  // This time the deletion must also empty the gateway's store.
  await chooseFromMenu(line(page, "Люблю тебя"), "msg_delete");
  await expect.poll(() => storedTexts(gateway)).toEqual([]);
});

test("what is typed into a network that has gone silent arrives once", async ({ anna, boris, gateway, openAs }) => {
  const page = await openChatToWrite(await openAs(anna), boris);
  const peer = await gateway.connectAs(boris);

  gateway.goSilent();
  for (const text of ["раз", "два"]) await say(page, text);
  // The peer's message is stored while the two texts above are still stuck, which is why
  // "навстречу" comes first in the final list although it was written last.
  await peer.send({ type: "send", to: anna.id, text: "навстречу" });
  gateway.dropSockets(anna);
  await expect.poll(() => storedOutbox(page, anna), { timeout: 15_000 }).toBe("{}");

  // In this second silence the text reaches the store before the sockets are dropped, so whatever
  // the page sends again after reconnecting must not add a second "три".
  const letIn = gateway.goSilent();
  await say(page, "три");
  letIn();
  await expect.poll(() => storedTexts(gateway)).toContain("три");
  gateway.dropSockets(anna);
  await expect.poll(() => storedOutbox(page, anna), { timeout: 15_000 }).toBe("{}");

  expect(storedTexts(gateway)).toEqual(["навстречу", "раз", "два", "три"]);
  for (const text of storedTexts(gateway)) await expect(line(page, text)).toHaveCount(1);
});

test.describe("on a full device with no history left to give up, an unanswered message outlives", () => {
  async function loseMessage(page: Page, gateway: TestGateway): Promise<void> {
    // Storage is filled before the message is written, so that the message itself meets the full
    // device. As its request is then lost, the one copy the gateway stores later must come from
    // what the device kept.
    await fillStorage(page);
    gateway.loseRequest("send");
    // Longer than the history that makes way for it.
    await say(page, "я".repeat(3000));
    await gateway.waitFor("send");
  }

  test("a reload, without a worker", async ({ anna, boris, gateway, openAs }) => {
    const page = await openChatToWrite(await openAs(anna, { prepare: withoutServiceWorker }), boris);
    await loseMessage(page, gateway);
    await reloadAs(page, anna);
    await expect.poll(() => storedTexts(gateway)).toHaveLength(1);
  });

  test("a crash, in the worker's copy", async ({ anna, boris, gateway, openAs }) => {
    const page = await openChatToWrite(await openAs(anna), boris);
    // The worker has to be running before the message is written, or it could have no copy when
    // the tab is killed.
    await waitForWorker(page);
    await loseMessage(page, gateway);
    await killTab(page);
    await openTab(page, anna);
    await expect.poll(() => storedTexts(gateway)).toHaveLength(1);
  });
});

test("what was written to a group that has meanwhile put its writer out is there again when the group is", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Дача", [anna, boris]);
  seed.message(anna, group, "Привет");
  const owner = await gateway.connectAs(anna);
  const returning = await gateway.connectAs(boris);
  const page = await openAs(boris);
  await openChat(page, group);
  // The message and the draft are both written while the gateway is down, and the removal happens
  // before it returns, so the page finds itself outside the group with both still on its hands.
  const comeBack = gateway.goDown();
  await say(page, "Буду к семи");
  await composer(page).fill("И привезу");
  await owner.send({ type: "group_remove", group_id: group.id, members: [boris.id] });
  comeBack();
  await expect(chatRow(page, group.id)).toBeHidden();
  // The text has stopped waiting to be sent, yet it must not be gone: the loop below looks for it
  // in the group.
  await expect.poll(() => storedOutbox(page, boris)).toBe("{}");

  // The order matters: the first pass restores the membership through the other connections, and
  // the second reloads and relies on it.
  for (const isReloaded of [false, true]) {
    if (isReloaded) await reloadAs(page, boris);
    else {
      await owner.send({ type: "group_add", group_id: group.id, members: [boris.id] });
      await returning.send({ type: "group_invite_response", group_id: group.id, accept: true });
    }
    await openChat(page, group);
    await expect(line(page, "Буду к семи")).toHaveCount(1);
    await expect(composer(page)).toHaveValue("И привезу");
  }
});

test("an unsent message and a draft outlive a reload", async ({ anna, boris, gateway, openAs }) => {
  const page = await openAs(anna);
  await openChatToWrite(page, boris);
  gateway.loseRequest("send");
  await say(page, "привет");
  await composer(page).fill("черновик");
  // The reload must wait until the request has been lost, so that the page leaves behind a message
  // that was sent but not answered.
  await gateway.waitFor("send");
  await reloadAs(page, anna);

  await expect.poll(() => storedTexts(gateway)).toEqual(["привет"]);
  await openChatToWrite(page, boris);
  await expect(line(page, "привет")).toHaveCount(1);
  await expect(composer(page)).toHaveValue("черновик");
});

test("two tabs show each other's messages and the peer's, each once", async ({ anna, boris, gateway, openAs }) => {
  const first = await openAs(anna);
  // Both tabs belong to the same browser, so they share the stored outbox as well as the user.
  const tabs = [first, await openTab(first, anna)];
  const peer = await gateway.connectAs(boris);
  for (const tab of tabs) await openChatToWrite(tab, boris);
  for (const [index, tab] of tabs.entries()) await say(tab, `вкладка ${index}`);
  await expect.poll(() => storedTexts(gateway)).toEqual(["вкладка 0", "вкладка 1"]);
  await peer.send({ type: "send", to: anna.id, text: "ответ" });

  for (const tab of tabs) for (const text of storedTexts(gateway)) await expect(line(tab, text)).toHaveCount(1);
  // Both tabs show the reply, but the peer must be told of its delivery once, not once for each
  // tab.
  await expect.poll(() => peer.received("message_delivered_to_device").length).toBe(1);
});

/** For seconds the tab answers nobody, as on a slow device. The other tab must not take it for gone. */
function keepBusy(tab: Page): Promise<void> {
  // The loop blocks the page's main thread for 2.5 seconds, so no timer or message handler runs
  // there. The promise settles after the loop, so the caller goes on when the tab is responsive
  // again.
  return tab.evaluate(() => {
    const end = Date.now() + 2500;
    while (Date.now() < end);
  });
}

// Each entry becomes a test of its own. Its function prepares the browser before sign-in, so the
// page starts with locks present, absent or refusing.
for (const [name, prepare] of Object.entries({
  "has locks": async () => {},
  "has none, as on plain http": withoutLocks,
  "refuses them, as with cookies blocked": withLocksRefused,
})) {
  test(`where the browser ${name}, two tabs send a waiting message once`, async ({ anna, boris, gateway, openAs }) => {
    const first = await openAs(anna, { prepare });
    const tabs = [first, await openTab(first, anna)];
    for (const tab of tabs) await openChatToWrite(tab, boris);
    await keepBusy(first);
    await composer(first).fill("привет");
    await chooseFromMenu(sendButton(first), "composer_send_when_online");
    // Both tabs must show the waiting message before the peer appears. From then on either could
    // send it, which is the situation the single stored text is checked against.
    for (const tab of tabs) await expect(line(tab, "привет")).toBeVisible();

    await gateway.connectAs(boris);
    await expect.poll(() => storedOutbox(first, anna), { timeout: 15_000 }).toBe("{}");
    expect(storedTexts(gateway)).toEqual(["привет"]);
    for (const tab of tabs) await expect(line(tab, "привет")).toHaveCount(1);
  });
}
