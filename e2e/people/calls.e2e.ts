import { expect, type Page } from "@playwright/test";
import type { Room, User } from "../../dev/gateway/data/records";
import { findAccessibilityFaults } from "../support/accessibility";
import { afterPaint, openChat } from "../support/chat";
import { emitMeetingEvent, MEETING_URL, meetingLog, standInMeetingService } from "../support/device/meeting";
import { lookAwayAndBack, setTabHidden } from "../support/device/visibility";
import { test } from "../support/fixture";
import { readyChat, statusLine } from "../support/locators";
import { menuItem } from "../support/menus";
import { openTab } from "../support/sign-in";

const callWindow = (page: Page) => page.locator(".modal-call");
const control = (page: Page, name: string) => callWindow(page).getByRole("button", { name });
const subLine = (page: Page) => page.locator(".call-peer-sub");
/**
 * The meeting in a bare iframe, which the client falls back on while the service's script is
 * missing or has failed.
 */
const plainFrame = (page: Page) => page.locator(".call-frame");

async function call(page: Page, chat: User | Room, button = "Аудиозвонок"): Promise<void> {
  await openChat(page, chat);
  await page.getByRole("button", { name: button }).click();
}

test.beforeEach(({ seed, anna, boris }) => {
  seed.message(boris, anna, "Позвони");
});

test("a call is placed, accepted, muted and ended", async ({ anna, boris, openAs }) => {
  // Each side gets a service of its own, so the two meeting logs stay apart.
  const caller = await openAs(anna, standInMeetingService().device);
  const callee = await openAs(boris, standInMeetingService().device);
  await call(caller, boris);

  await expect(subLine(caller)).toHaveText("аудио · звоним…");
  await expect(control(caller, "Отменить")).toBeVisible();
  await expect(caller.locator(".call-jitsi iframe")).toHaveAttribute("allow", /camera; microphone/);
  await expect(caller.locator(".call-quality")).toHaveAttribute(
    "title",
    "конференция подключена · участников: 2 · P2P",
  );
  // An audio call enters the same kind of meeting as a video call, but with the camera switched
  // off at the start.
  expect(await caller.evaluate(() => standInMeeting?.options)).toMatchObject({
    configOverwrite: { startWithVideoMuted: true, videoQuality: { maxBitratesVideo: { low: 150_000, high: 900_000 } } },
  });

  // The name and the line below it are separate elements whose texts are joined without a space.
  await expect(callee.locator(".call-hero")).toContainText("Аннааудио · входящий…");
  // An empty log differs from null, which stands for a script that has not arrived. So the script
  // is loaded early while the meeting waits for the answer.
  await expect.poll(() => meetingLog(callee), "the script is ready, the meeting not joined").toEqual([]);
  // Faults elsewhere on the page do not matter here; the check picks out those that mention a
  // call.
  expect(await findAccessibilityFaults(callee)).not.toContainEqual(expect.stringContaining("call"));
  await control(callee, "Принять").click();
  // The lookahead rejects 0:00, so the text matches from 0:01 on, which proves that the timer is
  // running on both sides.
  for (const page of [caller, callee]) await expect(subLine(page)).toHaveText(/^аудио · в звонке · 0:(?!00)\d\d$/);

  await control(callee, "Микрофон").click();
  await expect(control(callee, "Микрофон")).toHaveClass(/call-ctl-off/);
  await control(callee, "Завершить").click();
  await expect(statusLine(caller)).toHaveText("Собеседник завершил звонок");
  await expect(statusLine(callee)).toHaveText("Звонок завершен");
  // The caller's meeting is disposed of without a `hangup`, because the other side ended the call.
  // The one who pressed the button hangs up first.
  expect(await meetingLog(caller)).toEqual(["join", "dispose"]);
  expect(await meetingLog(callee)).toEqual(["join", "toggleAudio", "hangup", "dispose"]);
});

test("a call finds nobody, is declined, is cancelled, and is missed", async ({ anna, boris, gateway, openAs }) => {
  const caller = await openAs(anna, standInMeetingService().device);
  await call(caller, boris);
  // The callee's page is opened after this on purpose: until then there is no device that could
  // ring.
  await expect(statusLine(caller)).toHaveText("Пользователь оффлайн");

  const callee = await openAs(boris, standInMeetingService().device);
  await call(caller, boris, "Видеозвонок");
  await control(callee, "Отклонить").click();
  await expect(statusLine(caller)).toHaveText("Собеседник отклонил звонок");
  await expect(statusLine(callee)).toHaveText("Звонок отклонен");

  await call(caller, boris);
  await expect(callWindow(callee)).toBeVisible();
  await control(caller, "Отменить").click();
  await expect(callWindow(callee)).toBeHidden();

  await call(caller, boris);
  await expect(callWindow(callee)).toBeVisible();
  // Ends the ringing from the gateway's side, so the test need not sit through the real waiting
  // time. Both users must then read the same outcome.
  gateway.letCallsRingOut();
  for (const page of [caller, callee]) {
    await expect(statusLine(page)).toHaveText("Нет ответа");
    await expect(callWindow(page)).toBeHidden();
  }
});

test("whoever is in a call is busy", async ({ anna, boris, seed, gateway, openAs }) => {
  const vera = seed.user("Вера");
  seed.contacts(vera, boris);
  seed.message(boris, vera, "Занят");
  const callee = await openAs(boris, standInMeetingService().device);
  const first = await gateway.connectAs(anna);
  await first.send({ type: "call_create", mode: "video", peer: boris.id, local_id: "first" });
  await control(callee, "Принять").click();

  const second = await openAs(vera, standInMeetingService().device);
  await call(second, boris);
  await expect(statusLine(second)).toHaveText("Пользователь занят");

  // A server that rings all the same is turned down by the client.
  gateway.push(boris, { type: "call_invite", call_id: "second", room_name: "other", from: vera.id });
  expect(await gateway.waitFor("call_reject")).toMatchObject({ call_id: "second" });
  await expect(callee.locator(".call-peer")).toContainText("Аннавидео · в звонке");

  // The meeting reports that it is finished, although nobody pressed a button in the app. That has
  // to end the call for the other side as well.
  await emitMeetingEvent(callee, "readyToClose");
  await expect.poll(() => first.received("call_state").at(-1)).toMatchObject({ state: "ended", ended_by: boris.id });
});

// Pairs the state of the service's script with the element that must then hold the meeting.
for (const [script, embed] of [
  ["working", ".call-jitsi iframe"],
  ["missing", ".call-frame"],
  ["throwing", ".call-frame"],
] as const) {
  test(`with a ${script} script the meeting loads once, through redraws and a reconnect`, async ({
    anna,
    boris,
    gateway,
    openAs,
  }) => {
    const service = standInMeetingService(script);
    const page = await openAs(anna, service.device);
    const other = await gateway.connectAs(boris);
    await call(page, boris);
    const meeting = page.frameLocator(embed).getByText("Meeting");
    await expect(meeting).toBeVisible();

    await other.send({ type: "call_accept", call_id: String(other.received("call_invite")[0]?.call_id) });
    await other.send({ type: "send", to: anna.id, text: "Слышно?" });
    await expect(subLine(page)).toContainText("в звонке");
    // Holding back the answer to the sign-in freezes the reconnect halfway, so that the sign-in
    // overlay can be looked at while the call goes on behind it.
    const admit = gateway.holdReplies("auth_ok");
    gateway.dropSockets();
    await expect(page.locator(".overlay-auth")).toBeVisible();
    await expect(meeting).toBeVisible();
    admit();
    await expect(page.locator(".overlay-viewer")).toBeVisible();
    // The announcement causes one more redraw during the call.
    gateway.push(anna, { type: "update_required", latest: "99.0.0" });
    await expect(statusLine(page)).toContainText("Доступно обновление");

    await expect(meeting).toBeVisible();
    // The button sends its command through the script. The plain frame takes no such commands, so
    // there it stays disabled.
    await expect(control(page, "Микрофон")).toBeEnabled({ enabled: script === "working" });
    await control(page, "Завершить").click();
    await expect.poll(() => other.received("call_state").at(-1)).toMatchObject({ state: "ended", ended_by: anna.id });
    // An iframe that a redraw had replaced or moved would have loaded its page again and left a
    // second visit.
    expect(service.visits).toHaveLength(1);
  });
}

for (const hangsUp of [false, true]) {
  test(`a late script ${hangsUp ? "joins no call that is over" : "takes over from the plain frame, once"}`, async ({
    anna,
    boris,
    gateway,
    openAs,
  }) => {
    const service = standInMeetingService();
    const releaseScript = service.holdScript();
    const page = await openAs(anna, service.device);
    const other = await gateway.connectAs(boris);
    await call(page, boris);
    // Without the script there is no options object, so the wish to start without a picture
    // travels in the frame's address.
    await expect(plainFrame(page)).toHaveAttribute("src", /config\.startWithVideoMuted=true/);
    if (hangsUp) await page.keyboard.press("Escape");

    releaseScript();
    // The log stops being null when the script has run. Looking earlier would prove nothing about
    // a late script.
    await expect.poll(() => meetingLog(page)).not.toBeNull();
    await expect(plainFrame(page)).toBeHidden();
    // Sent in both cases. After the caller has hung up, this late answer must not bring the call
    // back to life.
    await other.send({ type: "call_accept", call_id: String(other.received("call_invite")[0]?.call_id) });
    await expect(statusLine(page)).toHaveText(hangsUp ? "Звонок завершен" : "В звонке");
    // Lets the page draw once more, so that a wrongful join would already be in the log.
    await afterPaint(page);
    expect(await meetingLog(page)).toEqual(hangsUp ? [] : ["join"]);
  });
}

for (const kind of ["direct", "group"]) {
  test(`of the tabs and devices that a ${kind} call rings only the one that answers joins`, async ({
    anna,
    boris,
    seed,
    gateway,
    openAs,
  }) => {
    const group = seed.group("Дача", [boris, anna]);
    const address = kind === "group" ? { room: group.id } : { peer: anna.id };
    const service = standInMeetingService();
    const first = await openAs(anna, service.device);
    // A second tab shares the first one's browser context, whereas `otherDevice` below gets its
    // own. The client has to quieten both kinds.
    const second = await openTab(first, anna);
    const otherDevice = await openAs(anna, service.device);
    await (await gateway.connectAs(boris)).send({ type: "call_create", mode: "audio", local_id: "l", ...address });
    await expect(callWindow(first)).toBeVisible();
    await expect(callWindow(otherDevice)).toBeVisible();
    await control(second, "Принять").click();

    await expect(callWindow(first)).toBeHidden();
    await expect(callWindow(otherDevice)).toBeHidden();
    await expect(second.locator(".call-quality")).toHaveText("сеть: хорошее");
    expect(service.visits).toHaveLength(1);
    // The windows that fall silent must close without a word to the gateway: a rejection or an end
    // from one of them would cut off the call that was just answered.
    expect([...gateway.received("call_reject"), ...gateway.received("call_end")]).toEqual([]);
  });
}

test("behind a hidden tab a call still rings, ends with the other side, and is then not kept online", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const page = await openAs(anna, standInMeetingService().device);
  const other = await gateway.connectAs(boris);
  const isOnline = () => other.received("presence_update").at(-1)?.online;
  await openChat(page, boris);

  // The first round is turned down while it rings, the second ends after it was accepted.
  for (const end of ["call_reject", "call_end"] as const) {
    await page.getByRole("button", { name: "Аудиозвонок" }).click();
    await expect(subLine(page)).toHaveText("аудио · звоним…");
    // The second round gets a new id, so the latest invitation has to be read, not the first.
    const call_id = String(other.received("call_invite").at(-1)?.call_id);
    if (end === "call_end") await other.send({ type: "call_accept", call_id });
    await setTabHidden(page, true);
    await other.send({ type: end, call_id });
    await expect(callWindow(page)).toBeHidden();
    // A hidden tab counts as online only as long as the call lasts. Showing it again brings the
    // user back, which also readies the next round.
    await expect.poll(isOnline).toBe(false);
    await setTabHidden(page, false);
    await expect.poll(isOnline).toBe(true);
  }

  await other.send({ type: "call_create", mode: "audio", peer: anna.id, local_id: "l" });
  await expect(control(page, "Принять")).toBeVisible();
  // Hiding and showing the tab while it rings must neither drop the call nor make its button
  // useless.
  await lookAwayAndBack(page);
  await control(page, "Принять").click();
  await expect(subLine(page)).toContainText("в звонке");
});

test("a call ends for the other side when the caller reloads the page", async ({ anna, boris, gateway, openAs }) => {
  const page = await openAs(anna, standInMeetingService().device);
  const other = await gateway.connectAs(boris);
  await call(page, boris);
  await expect(subLine(page)).toHaveText("аудио · звоним…");
  await other.send({ type: "call_accept", call_id: String(other.received("call_invite")[0]?.call_id) });
  await expect(subLine(page)).toContainText("в звонке");
  await page.reload();
  await expect.poll(() => other.received("call_state").at(-1)).toMatchObject({ state: "ended", ended_by: anna.id });
});

test("a phone is told of a refused microphone, takes a group's call in a new tab, and can call again after it", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Дача", [boris, anna]);
  const service = standInMeetingService();
  // `permissions` comes after the spread and replaces the service's own list, so the camera is
  // allowed and the microphone is not.
  const page = await openAs(anna, { ...service.device, permissions: ["camera"], phone: true });
  await (await gateway.connectAs(boris)).send({ type: "call_create", mode: "audio", room: group.id, local_id: "l" });
  await expect(page.locator(".call-hero-title")).toHaveText("Дача");
  await control(page, "Принять").tap();
  // The refusal leaves the window open, so the same call can be accepted once the microphone is
  // allowed.
  await expect(callWindow(page).getByRole("alert")).toContainText("микрофону");

  await page.context().grantPermissions(["microphone"]);
  // The wait starts before the tap and is awaited after it. Started later, it could miss a tab
  // that opens at once.
  const opened = page.context().waitForEvent("page");
  await control(page, "Принять").tap();
  await expect(await opened).toHaveURL(new RegExp(`^${MEETING_URL}/`));
  await expect(statusLine(page)).toHaveText("Звонок открыт в новой вкладке");
  await expect(callWindow(page)).toBeHidden();
  expect(service.visits).toHaveLength(1);

  await call(page, boris);
  // The call window has closed, but the meeting goes on in its own tab, so the user still counts
  // as being in a call. Closing that tab frees them.
  await expect(statusLine(page), "the talk in the tab goes on").toHaveText("Вы уже звоните");
  await (await opened).close();
  await page.getByRole("button", { name: "Аудиозвонок" }).click();
  await expect(subLine(page)).toHaveText("аудио · звоним…");
});

test("a talk in a phone's other tab outlives the connection, and a glance back when its page has cut itself loose", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  // The header cuts the tie between the meeting's tab and its opener. The app's handle then looks
  // closed while the talk is still going on.
  const service = standInMeetingService("working", { "cross-origin-opener-policy": "same-origin" });
  const page = await openAs(anna, { ...service.device, phone: true });
  const other = await gateway.connectAs(boris);
  const isOnline = () => other.received("presence_update").at(-1)?.online;
  await other.send({ type: "call_create", mode: "audio", peer: anna.id, local_id: "l" });
  const opened = page.context().waitForEvent("page");
  await control(page, "Принять").tap();
  await expect(await opened).toHaveURL(new RegExp(`^${MEETING_URL}/`));
  await setTabHidden(page, true);
  gateway.dropSockets(anna);
  // First offline, then online again, and with the tab still hidden: the talk elsewhere is a
  // reason to reconnect without waiting for the user to look.
  await expect.poll(isOnline).toBe(false);
  await expect.poll(isOnline).toBe(true);

  await setTabHidden(page, false);
  await openChat(page, boris);
  // A client that took the severed handle for a closed tab would have ended the call on the user's
  // return.
  expect(gateway.received("call_end")).toEqual([]);
});

test("a call whose window cannot be loaded can still be turned down", async ({ anna, boris, gateway, openAs }) => {
  const { prepare, permissions } = standInMeetingService().device;
  const page = await openAs(anna, {
    permissions,
    phone: true,
    serviceWorkers: "block",
    async prepare(blank) {
      await prepare(blank);
      // Runs after the service's own preparation, which must stay in force. Service workers are
      // blocked because requests that go through one would not reach this route.
      await blank.route(/call-dialog/, (route) => route.abort());
    },
  });
  await (await gateway.connectAs(boris)).send({ type: "call_create", mode: "audio", peer: anna.id, local_id: "l" });
  await page.locator(".modal-screen").getByRole("button", { name: "Закрыть" }).tap();
  await gateway.waitFor("call_reject");
});

test("what comes up by itself takes no press that was meant for something else", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const options = { phone: true, reducedMotion: "reduce", serviceWorkers: "block" } as const;
  const page = await openAs(anna, { ...standInMeetingService().device, ...options });
  const other = await gateway.connectAs(boris);

  /** What a press on the button would reach in the first frame that shows it. */
  async function reachedAtFirst(button: string, appear: () => Promise<unknown>): Promise<string | null> {
    // The function is tried again on each animation frame, so its first result comes from the
    // first frame that shows the button. It returns the class of whatever lies at the button's
    // centre, which may be a container that shields the button.
    const reached = page.waitForFunction((selector) => {
      const shown = document.querySelector(selector);
      if (!shown?.checkVisibility({ visibilityProperty: true })) return null;
      const { x, y, width, height } = shown.getBoundingClientRect();
      return document.elementFromPoint(x + width / 2, y + height / 2)?.className;
    }, button);
    // Watching and appearing start together. If the action were awaited first, the frame in
    // question could be long gone.
    const [handle] = await Promise.all([reached, appear()]);
    return (await handle.jsonValue()) ?? null;
  }

  const audioCall = '[data-action="call-start-audio"]';
  // A chat that the user opened is expected content, so here the press does reach the button. The
  // trailing space tells its class from the `hdr-actions` container.
  expect(await reachedAtFirst(audioCall, () => openChat(page, boris)), "in a chat that was opened").toMatch(
    "hdr-action ",
  );
  const ring = () => other.send({ type: "call_create", mode: "audio", peer: anna.id, local_id: "l" });
  // The ring came by itself, so in its first frame the point belongs to the container and a press
  // there answers nothing.
  expect(await reachedAtFirst(".call-ctl-accept", ring)).toBe("call-controls");
  // A key pressed at that moment must not count either: the call still has to be there for the tap
  // that follows.
  await page.keyboard.press("Escape");
  await control(page, "Отклонить").tap();

  await page.getByRole("button", { name: "Меню чата" }).tap();
  const block = () => menuItem(page, "block_toggle").tap();
  expect(await reachedAtFirst(".hdr-status-action", block)).toBe("hdr-status-actions");
  const undo = page.getByRole("button", { name: "Отмена" });
  // Measured in advance, because the notice vanishes with the first tap. The second tap then goes
  // to the bare coordinates, where the call button may have moved in.
  const { x, y, width, height } = (await undo.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  const tapTwice = async () => {
    await undo.tap();
    await page.touchscreen.tap(x + width / 2, y + height / 2);
  };
  expect(await reachedAtFirst(audioCall, tapTwice)).toBe("hdr-actions");
  // One block and one undo, in that order. The second tap must not have been taken as another
  // change.
  await expect.poll(() => gateway.received("block_set")).toMatchObject([{ value: true }, { value: false }]);

  // Keeps the page on its way back in after the glance away, so that the sign-in form really
  // appears and can be probed.
  const admit = gateway.holdReplies("auth_ok");
  const glanceAway = async () => {
    await setTabHidden(page, true);
    await setTabHidden(page, false);
  };
  expect(await reachedAtFirst(".auth-actions > .btn-secondary", glanceAway)).toMatch("auth-entry-form");
  admit();
  await expect(readyChat(page)).toBeVisible();
  const announce = async () => gateway.push(anna, { type: "update_required", latest: "99.0.0" });
  expect(await reachedAtFirst(".modal-update .btn-primary", announce)).toMatch("modal-update");
  // Sent right after the dialog has come up, when its main button would restart the page.
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Позже" }).tap();
  await expect(readyChat(page), "Enter has not restarted the page").toBeVisible();
  expect(gateway.received("call_create", anna), "a double tap on the notice's button calls nobody").toEqual([]);
});
