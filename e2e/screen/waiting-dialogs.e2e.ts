/*
 * These tests check that an unfinished dialog keeps its content and its place when something else
 * asks for attention: another chat, a call, an update, a question from the side panel or an answer
 * from the server. The usual pattern is to fill a form halfway, let the interruption come from a
 * second connection or a push, end it, and look at the form again. Several tests open the file
 * picker early and hand over its files later, so that the file dialog is due at an awkward moment.
 */
import { expect, type FileChooser, type Page } from "@playwright/test";
import { composer, openChat, openChatToWrite, say } from "../support/chat";
import { standInMeetingService } from "../support/device/meeting";
import { test } from "../support/fixture";
import { chatRow, sidebarTab } from "../support/locators";
import { chooseFromMenu } from "../support/menus";
import { reloadAs, signIn } from "../support/sign-in";

const PLAN = { name: "план.txt", mimeType: "text/plain", buffer: Buffer.from("план") };

const fileDialog = (page: Page) => page.locator(".modal-file-send");
const caption = (page: Page) => fileDialog(page).getByLabel("Описание");
const callWindow = (page: Page) => page.locator(".modal-call");
const decline = (page: Page) => callWindow(page).getByRole("button", { name: "Отклонить" }).click();

/**
 * The chooser is returned without files, so that a test decides when they arrive. Its wait is set
 * up before the click, which could otherwise fire the event unheard.
 */
async function openPicker(page: Page): Promise<FileChooser> {
  const chooser = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: "Прикрепить файл" }).click();
  return chooser;
}

test.beforeEach(({ seed, anna, boris }) => {
  // Gives the chat with this contact a message before any page opens; the call test later forwards
  // it.
  seed.message(boris, anna, "Пришлёшь план?");
});

test("files wait in their chat while the user writes in another one", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(anna, vera);
  const page = await openAs(anna);
  await openChat(page, boris);
  await (await openPicker(page)).setFiles(PLAN);
  await caption(page).fill("для Бориса");

  // The file dialog is left open here. It belongs to its chat, so the other chat must be free for
  // writing.
  await openChatToWrite(page, vera);
  await say(page, "Привет, Вера");
  await chatRow(page, boris.id).click();
  await expect(caption(page)).toHaveValue("для Бориса");
  await expect(caption(page)).toBeFocused();
  await fileDialog(page).getByRole("button", { name: "Отправить" }).click();
  expect(await gateway.waitFor("file_offer")).toMatchObject({ to: boris.id });
  // An array has to match in length too, so exactly one message was sent, and it went to Vera.
  expect(gateway.received("send")).toMatchObject([{ to: vera.id, text: "Привет, Вера" }]);
});

test("files that come from the picker in another chat wait for their own, and leave the other's text alone", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(anna, vera);
  const page = await openAs(anna);
  await openChat(page, boris);
  const picker = await openPicker(page);
  // The picker was opened in one chat and gets its files in another. They must go by the chat
  // where the button was pressed.
  await openChatToWrite(page, vera);
  await composer(page).fill("только Вере");
  await picker.setFiles(PLAN);
  await expect(composer(page)).toHaveValue("только Вере");

  await chatRow(page, boris.id).click();
  // An empty caption shows that the text written to Vera was not taken along, although a chat's
  // own draft does become the caption.
  await expect(caption(page)).toHaveValue("");
  await chatRow(page, vera.id).click();
  await expect(composer(page)).toHaveValue("только Вере");
});

test("a text that has become a caption is a draft again after a reload, and after a logout", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(anna, vera);
  const page = await openAs(anna);
  // Two ways to leave while the text exists only as a caption: a reload, and a logout that is
  // reached from another chat.
  const leaves = [
    () => reloadAs(page, anna),
    async () => {
      await openChatToWrite(page, vera);
      await page.keyboard.press("F10");
      await page.getByRole("button", { name: "Войти снова" }).click();
      await signIn(page, anna);
    },
  ];
  for (const leaveAndReturn of leaves) {
    await openChatToWrite(page, boris);
    // In the second round the composer still holds the draft restored in the first, and fill()
    // replaces it.
    await composer(page).fill("вот план");
    await (await openPicker(page)).setFiles(PLAN);
    await expect(caption(page)).toHaveValue("вот план");

    await leaveAndReturn();
    await openChat(page, boris);
    await expect(composer(page)).toHaveValue("вот план");
  }
});

test("a call covers a half-filled dialog, and what comes during the call waits behind both", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const page = await openAs(anna, standInMeetingService().device);
  const caller = await gateway.connectAs(boris);
  const ring = async () => {
    await caller.send({ type: "call_create", mode: "audio", local_id: "c", peer: anna.id });
    await expect(callWindow(page)).toBeVisible();
  };
  await openChat(page, boris);
  // The picker opens before the forward dialog, so its files can be handed over while the call
  // rings.
  const picker = await openPicker(page);
  await chooseFromMenu(page.locator(".chat-lines .msg-body"), "msg_forward");
  await page.getByRole("option", { name: "Борис" }).click();
  await page.getByLabel("Добавить сообщение…").fill("Срочно");

  await ring();
  // Now three things want the front: the call, the half-filled forward dialog beneath it, and the
  // files that have just come.
  await picker.setFiles(PLAN);
  await expect(callWindow(page)).toBeVisible();
  await decline(page);
  // Once the call is declined, the forward dialog comes first, with the focus where it was; the
  // files go on waiting.
  await expect(page.getByLabel("Добавить сообщение…")).toBeFocused();
  await page.keyboard.press("Control+Enter");
  // The comment is sent ahead of the forwarded message, and the array fixes that order.
  await expect.poll(() => gateway.received("send")).toMatchObject([{ text: "Срочно" }, { forward: {} }]);

  // The file dialog appears only after the forward dialog has finished.
  await expect(fileDialog(page)).toContainText("план.txt");
  await caption(page).fill("черновик");
  await ring();
  await callWindow(page).getByRole("button", { name: "Принять" }).click();
  // The meeting, too, says that it is over.
  await callWindow(page).getByRole("button", { name: "Завершить" }).click();
  await expect(callWindow(page)).toBeHidden();
  await expect(caption(page)).toHaveValue("черновик");
});

test("members who are being added outlast a call, and the server's answer closes their dialog beneath it", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Дача", [anna]);
  const page = await openAs(anna, standInMeetingService().device);
  const caller = await gateway.connectAs(boris);
  await sidebarTab(page, "Группы").click();
  await chooseFromMenu(chatRow(page, group.id), "group_add_members");
  // The space at the end turns the typed id into a chip, which the dialog counts as a chosen
  // member.
  await page.keyboard.type(`${boris.id} `);
  await expect(page.locator(".modal .chip")).toHaveCount(1);

  await caller.send({ type: "call_create", mode: "audio", local_id: "c", peer: anna.id });
  await decline(page);
  await expect(page.locator(".modal .chip")).toHaveCount(1);

  // The server's answer is held back so that it can be let go while the second call covers the
  // dialog.
  const answer = gateway.holdReplies("group_add_result");
  await page.getByRole("button", { name: "Добавить", exact: true }).click();
  await caller.send({ type: "call_create", mode: "audio", local_id: "d", peer: anna.id });
  await expect(callWindow(page)).toBeVisible();
  // The answer arrives beneath the call. It must close the members dialog there and leave the call
  // window, which is declined next, in place.
  answer();
  await decline(page);
  await expect(page.locator(".modal")).toHaveCount(0);
});

test("neither another window's sign-in, nor an update, nor an answer in the panel takes a form's place", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Дача", [anna, boris]);
  const vera = seed.user("Вера");
  seed.message(boris, group, "Привет");
  // Without a worker, an update is announced by a dialog.
  const page = await openAs(anna, { serviceWorkers: "block", viewport: { width: 1440, height: 900 } });
  await openChat(page, group);
  await page.locator(".chat-info-btn").click();
  // The request comes in before the form opens, so that the panel has something to accept beside
  // it.
  await (await gateway.connectAs(vera)).send({ type: "group_join_request", group_id: group.id });
  await (await openPicker(page)).setFiles(PLAN);
  await caption(page).fill("план");

  // Both pushes would show a dialog of their own. Neither may replace the form, whose caption is
  // checked below.
  gateway.push(anna, { type: "register_fail", reason: "rate_limited" });
  gateway.push(anna, { type: "update_required", latest: "99.0.0" });
  await page.locator(`.right-col [data-member-id="${vera.id}"]`).getByText("Принять").click();
  await expect(page.locator(".right-col").getByText("Нет заявок")).toBeVisible();
  await expect(caption(page)).toHaveValue("план");
  await page.locator(`.right-col [data-member-id="${boris.id}"]`).getByText("Удалить").click();
  await expect(page.getByRole("alertdialog")).toBeVisible();
  // The first Escape closes the question alone; the second closes the form, and then the update's
  // dialog gets its turn.
  await page.keyboard.press("Escape");
  await expect(caption(page), "a question from the panel covers the form").toHaveValue("план");
  await page.keyboard.press("Escape");
  await expect(page.getByText("Обнаружено обновление клиента")).toBeVisible();
});

test("a picture whose viewer is still loading does not open over a call", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  await seed.picture(boris, anna);
  const { prepare, permissions } = standInMeetingService().device;
  let release = () => {};
  // The executor runs at once, so release already refers to the real resolve when the constructor
  // returns.
  const held = new Promise<void>((resolve) => {
    release = resolve;
  });
  const page = await openAs(anna, {
    permissions,
    serviceWorkers: "block",
    async prepare(blank) {
      await prepare(blank);
      // The viewer's code is requested when a picture is opened. Holding that request stretches
      // the moment between the click and the viewer.
      await blank.route(/viewer-controller/, async (route) => {
        await held;
        await route.continue();
      });
    },
  });
  await openChat(page, boris);
  const loading = page.waitForRequest(/viewer-controller/);
  await page.locator(".chat-lines img").click();
  // The call may start only after the request is under way, or it would not meet a viewer that is
  // still loading.
  await loading;
  const caller = await gateway.connectAs(boris);
  await caller.send({ type: "call_create", mode: "audio", local_id: "c", peer: anna.id });
  await expect(callWindow(page)).toBeVisible();
  const loaded = page.waitForResponse(/viewer-controller/);
  release();
  // finished() waits for the whole body, so the viewer's code has arrived while the call is still
  // in front.
  await (await loaded).finished();
  await decline(page);
  await expect(composer(page)).toBeVisible();
  await expect(page.locator(".modal-viewer")).toHaveCount(0);
  // The caller's side confirms that the click on the decline button took effect.
  expect(caller.received("call_state").map(({ reason }) => reason)).toContain("rejected");
});

// Runs the same test in a narrow and in a wide window.
for (const width of [700, 1200]) {
  test(`at ${width} px a question that the right panel asks is in front of it`, async ({
    anna,
    boris,
    seed,
    openAs,
  }) => {
    const group = seed.group("Дача", [anna, boris]);
    seed.message(boris, group, "Привет");
    const page = await openAs(anna, { viewport: { width, height: 800 } });
    await openChat(page, group);
    await page.locator(".chat-info-btn").click();
    const member = page.locator(`.right-col [data-member-id="${boris.id}"]`);
    await member.getByText("Удалить").click();
    // A click needs the button to be the topmost element at its point. If the panel lay over the
    // question, this would fail after five seconds.
    await page.locator(".modal .btn-danger").click({ timeout: 5000 });
    await expect(member).toBeHidden();
    await expect(page.locator(".right-col")).toBeVisible();
  });
}
