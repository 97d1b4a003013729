/*
 * Checks which tab tells the user of news, and how: by a tone, by a system notification, or
 * through the service worker's registration on a phone. Init scripts replace the browser's audio
 * and notification interfaces before the app's code runs and note the calls in arrays on window,
 * which the tests read back with evaluate. Such a script runs anew in each document, so each tab
 * has a list of its own. The lists only grow, and the expected values therefore build up from step
 * to step.
 */
import { devices, expect, type Page } from "@playwright/test";
import { composer, openChatToWrite } from "../support/chat";
import { waitForWorker } from "../support/device/service-worker";
import { lookAwayAndBack, setTabFocused, setTabHidden } from "../support/device/visibility";
import { shareFile } from "../support/files";
import { test } from "../support/fixture";
import { line, readyChat } from "../support/locators";
import { openPage } from "../support/pages";
import { openTab } from "../support/sign-in";

/** Runs in every tab, none of which has the focus at first. It notes each tone and each system notification. */
function recordAlerts(): void {
  // The list also drives the audio clock below. With two entries currentTime reads 20, with three
  // it reads 30, so each alert moves it on by ten seconds.
  const alerts: string[] = [];
  const { start } = OscillatorNode.prototype;
  OscillatorNode.prototype.start = function (this: OscillatorNode, when) {
    // The frequency tells the tones apart: the tests expect 880 Hz for a message and 660 Hz for a
    // contact request.
    alerts.push(`${this.frequency.value} Hz`);
    start.call(this, when);
  };
  // A tone that follows another too closely would be left out.
  Object.defineProperty(AudioContext.prototype, "currentTime", { get: () => 10 * alerts.length });

  // Tags seen so far in this document. A repeated tag is noted again only if renotify is set.
  const tags = new Set();
  class RecordedNotification {
    static permission = "granted";
    static requestPermission = async () => "granted";
    onclick: (() => void) | null = null;
    constructor(
      readonly title: string,
      { tag, renotify }: { tag: string; renotify?: boolean },
    ) {
      // On Windows and macOS, the next one with a tag replaces the last one unseen.
      if (renotify || !tags.has(tag)) alerts.push(title);
      tags.add(tag);
      // The newest notification takes over clickNotification. The arrow function looks onclick up
      // when it is called, because the app can set it only after the constructor has returned.
      Object.assign(window, { clickNotification: () => this.onclick?.() });
    }
    close(): void {
      alerts.push(`${this.title} (closed)`);
    }
  }

  // The focus is absent until the app calls window.focus, so a test can ask hasFocus whether the
  // window was brought forward.
  document.hasFocus = () => false;
  window.focus = () => {
    document.hasFocus = () => true;
  };
  Object.assign(window, { alerts, Notification: RecordedNotification });
}

/** On phones, only the service worker can show a notification. */
function refuseNotifications(): void {
  // An arrow function can't be used with new, so both a construction and a plain call end in a
  // TypeError. The permission still says granted, so it gives the app no hint of this.
  const refuse = () => {
    throw new TypeError("Illegal constructor");
  };
  Object.assign(window, { Notification: Object.assign(refuse, { permission: "granted" }) });
  // Adds two entries, the title and then the data. It writes to the array that recordAlerts made,
  // so the page needs both scripts.
  ServiceWorkerRegistration.prototype.showNotification = async (title, options) =>
    void Object(window).alerts.push(title, options?.data);
}

const alertsOf = (tabs: Page[]) => Promise.all(tabs.map((tab) => tab.evaluate("alerts")));

test("of two tabs only one alerts: the focused one, or else the one that leads", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  // The script is added to the whole context and not just to the page, so the second tab records
  // its alerts too.
  const first = await openAs(anna, { prepare: (page) => page.context().addInitScript(recordAlerts) });
  const second = await openTab(first, anna);
  const tabs = [first, second];

  // Waits until both tabs show the text before it compares the lists. An empty list then means
  // that the tab kept quiet, not that the news has yet to come.
  async function expectAlerts(shownText: string, alerts: string[][]): Promise<void> {
    for (const tab of tabs) await expect(tab.locator("body")).toContainText(shownText);
    await expect.poll(() => alertsOf(tabs)).toEqual(alerts);
  }

  seed.message(boris, anna, "Никто не смотрит", { live: true });
  // Extended below and expected again, as the recorded alerts are never cleared.
  const unattended = ["Сообщение от Борис", "880 Hz"];
  await expectAlerts("Никто не смотрит", [unattended, []]);

  await (await gateway.connectAs(boris)).send({ type: "send", to: anna.id, text: "Тихо", silent: true });
  // A silent message adds its notification but no tone.
  unattended.push("Сообщение от Борис");
  await expectAlerts("Тихо", [unattended, []]);

  // The focused tab takes over with a tone alone, and the first tab's list must stay as it was.
  await setTabFocused(second, true);
  seed.message(boris, anna, "Смотрят во вторую", { live: true });
  await expectAlerts("Смотрят во вторую", [unattended, ["880 Hz"]]);

  // The server may repeat a request; the user has heard of it already.
  for (const from of ["111-111-111", "111-111-111", "222-222-222"]) gateway.push(anna, { type: "authz_request", from });
  // Three pushes come from two senders. The repeated one adds nothing, which leaves two tones of
  // 660 Hz after the one for the message.
  await expectAlerts("Входящий запрос: 222-222-222", [unattended, ["880 Hz", "660 Hz", "660 Hz"]]);
});

test("what is switched off in one tab is off in all of them", async ({ anna, boris, seed, openAs }) => {
  const first = await openAs(anna, { prepare: (page) => page.context().addInitScript(recordAlerts) });
  const second = await openTab(first, anna);
  await openPage(second, "F2", "Профиль");
  // More than one group has a button with this label, so the search is confined to the named
  // group.
  const turnOff = (name: string) => second.getByRole("group", { name }).getByRole("button", { name: "Выкл" }).click();

  await turnOff("Звук уведомлений");
  seed.message(boris, anna, "Без звука", { live: true });
  await expect.poll(() => alertsOf([first, second])).toEqual([["Сообщение от Борис"], []]);

  await turnOff("Уведомления в приложении");
  seed.message(boris, anna, "Совсем тихо", { live: true });
  await expect(first.locator("body")).toContainText("Совсем тихо");
  // The wait above matters: unchanged lists prove nothing until the message has arrived.
  expect(await alertsOf([first, second])).toEqual([["Сообщение от Борис"], []]);
});

test("a click on a notification closes it and brings its chat forward", async ({ anna, boris, seed, openAs }) => {
  const group = seed.group("Дача", [anna, boris]);
  const page = await openAs(anna, { prepare: (page) => page.addInitScript(recordAlerts) });
  await openChatToWrite(page, boris);

  // Boris's chat is open at the start, so the first click must lead to the group and the second
  // one back. Each round pairs the chat he writes to with the title that is due.
  for (const [chat, title] of [[group, "Чат: Дача"] as const, [anna, "Сообщение от Борис"] as const]) {
    // Each click leaves the window focused, so the focus has to be taken away again for the next
    // round.
    await setTabFocused(page, false);
    seed.message(boris, chat, `Пишу: ${title}`, { live: true });
    await expect.poll(() => page.evaluate("alerts")).toContain(title);
    await page.evaluate("clickNotification()");
    expect(await page.evaluate(() => document.hasFocus())).toBe(true);
    expect(await page.evaluate("alerts")).toContain(`${title} (closed)`);
    await expect(line(page, `Пишу: ${title}`)).toBeVisible();
  }
});

test("on a phone, the worker shows what the hidden page hears while its files go out", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const page = await openAs(anna, {
    phone: true,
    async prepare(page) {
      for (const script of [recordAlerts, refuseNotifications]) await page.addInitScript(script);
    },
  });
  await waitForWorker(page);
  await openChatToWrite(page, boris);
  gateway.holdReplies("file_offer_result");
  await shareFile(page, "photo.bin", "application/octet-stream", Buffer.from("photo"));
  // The page is hidden only when the offer has reached the gateway. As the reply is held, the file
  // is still on its way when the message comes.
  await gateway.waitFor("file_offer");
  await setTabHidden(page, true);
  seed.message(boris, anna, "Красота!", { live: true });
  // The data follows the title as an entry of its own, and toContainEqual compares it by its
  // content.
  await expect.poll(() => page.evaluate("alerts")).toContainEqual({ from: boris.id });
});

/** An iPhone's audio output is silent for good once its page was hidden, whatever it says of itself. */
function silenceHiddenPages(): void {
  const silenced = new WeakSet<BaseAudioContext>();
  const { start } = OscillatorNode.prototype;
  OscillatorNode.prototype.start = function (this: OscillatorNode, when) {
    if (!silenced.has(this.context)) Object(window).heard.push(this.frequency.value);
    start.call(this, when);
  };

  // Any change of visibility, in either direction, silences the contexts that exist by then. Only
  // one that is created afterwards can be heard.
  class FragileContext extends AudioContext {
    constructor() {
      super();
      document.addEventListener("visibilitychange", () => silenced.add(this));
    }
  }
  Object.assign(window, { heard: [], AudioContext: FragileContext });
}

test("an iPhone's user goes on hearing of new messages after a look at another app", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(anna, vera);
  const page = await openAs(anna, {
    phone: true,
    userAgent: devices["iPhone 15"].userAgent,
    prepare: (page) => page.addInitScript(silenceHiddenPages),
  });
  await openChatToWrite(page, boris);
  // The list is cumulative. The second 880 appears only if the app plays it through a context that
  // is newer than the look at the other app.
  for (const heard of [[880], [880, 880]]) {
    seed.message(vera, anna, "Привет", { live: true });
    await expect.poll(() => page.evaluate("heard")).toEqual(heard);
    await lookAwayAndBack(page);
    await expect(readyChat(page)).toBeVisible();
    // Browsers want a user gesture before a page may make a sound, and the tap provides it.
    await composer(page).tap();
  }
});
