/*
 * Runs the share-sheet saver against a faked share function, a real toast feature and a signed-in
 * store, with fake timers in place of waiting. One harness builds all of that and hands back
 * controls for saving a file, closing the open sheet and pressing the notice's button. The tests
 * then follow a file from its tap either straight into a sheet or into a notice, and check what
 * becomes of the notice when time passes, the page is hidden or a sheet covers it. The last table
 * checks which user agents save through the sheet at all.
 */
import { expect, test, vi } from "vitest";
import { createToastFeature, type ShowToast } from "../../../core/appearance/toast-feature";
import { createObjectUrl } from "../../../core/platform/object-urls";
import { signedInStore } from "../../../testing/app-store";
import { fakeDevice } from "../../../testing/fakes/fake-device";
import { setPageHidden } from "../../../testing/fakes/fake-tabs";
import { createSheetSaver, isSavingBySheet } from "./share-sheet";

const OFFER = "Нажмите «Скачать», чтобы сохранить: ";

/** A system that ends the share of some files with the named error, takes no programs, and leaves its sheets open. */
function sheetSaver(errors: Record<string, string> = {}) {
  vi.useFakeTimers();
  let closeSheet = () => {};
  const sheets: string[][] = [];
  const namesOf = ({ files = [] }: ShareData) => files.map(({ name }) => name);
  vi.stubGlobal("navigator", {
    canShare: (data: ShareData) => !namesOf(data).some((name) => name.endsWith(".exe")),
    async share(data: ShareData) {
      // The key is the joined names of one share, so an error for a single file doesn't touch a
      // sheet that holds several.
      const error = errors[namesOf(data).join()];
      if (error) throw new DOMException("", error);
      sheets.push(namesOf(data));
      // The share stays pending until the test closes the sheet, which keeps the saver counting it
      // as open.
      await new Promise<void>((resolve) => {
        closeSheet = resolve;
      });
    },
  });
  const store = signedInStore();
  const { showToast: show, clearToast } = createToastFeature({ store, toastHost: document.body });
  let pressOffer: () => void = () => {};
  const showToast: ShowToast = (message, options) => {
    // Keeps the newest button's handler, even after its toast has gone or a toast without actions
    // has followed.
    pressOffer = options?.actions?.[0]?.onClick ?? pressOffer;
    show(message, options);
  };
  const saver = createSheetSaver({ store, showToast });

  async function save(name: string, secondsSinceTap = 0): Promise<void> {
    saver.save(createObjectUrl(new Blob(["x"])), name, Date.now() - secondsSinceTap * 1000);
    // Half the gathering time of 100 ms: a following save still joins the same sheet, but no sheet
    // has opened yet when this returns.
    await vi.advanceTimersByTimeAsync(50);
  }

  return {
    sheets,
    save,
    clearToast,
    // Looked up at each call, because every new sheet replaces the function.
    closeSheet: () => closeSheet(),
    settle: () => vi.advanceTimersByTimeAsync(500),
    pressOffer: () => pressOffer(),
    // A toast hides the status, so an empty string means that neither has anything to say.
    news: () => store.get().toast?.message ?? store.get().status,
  };
}

// Two seconds after the tap is within the limit of 4000 ms and opens a sheet; thirty seconds is
// past it and leaves only the notice. An AbortError counts as the user's own choice, so no notice
// follows.
test.each([
  ["comes soon after the tap", "a.zip", 2, {}, [["a.zip"]], ""],
  ["comes late", "a.zip", 30, {}, [], `${OFFER}a.zip`],
  ["finds the tap used up, or another sheet open", "a.zip", 0, { "a.zip": "NotAllowedError" }, [], `${OFFER}a.zip`],
  ["is given up by the user", "a.zip", 0, { "a.zip": "AbortError" }, [], ""],
  ["is refused", "a.exe", 0, {}, [], "Ошибка файла: не удалось открыть скачивание (a.exe)"],
])("a file that %s", async (_, name, secondsSinceTap, errors, sheets, status) => {
  const app = sheetSaver(errors);
  await app.save(name, secondsSinceTap);
  await app.settle();
  expect(app.sheets).toEqual(sheets);
  expect(app.news()).toBe(status);
});

test("files that are saved together share a sheet, and late ones a notice for as long as it is shown", async () => {
  const { sheets, save, settle, pressOffer, news, clearToast, closeSheet } = sheetSaver();
  // The saves come at 0, 50 and 100 ms. One sheet for all three needs each save to restart the
  // wait.
  for (const name of ["1.jpg", "2.jpg", "3.jpg"]) await save(name);
  await settle();
  expect(sheets).toEqual([["1.jpg", "2.jpg", "3.jpg"]]);
  closeSheet();

  await save("ignored.zip", 30);
  // With its toast gone, the earlier offer is dropped: the next late file starts a new list,
  // without ignored.zip.
  clearToast();
  for (const name of ["4.jpg", "5.jpg"]) await save(name, 30);
  expect(news()).toBe(`${OFFER}4.jpg, 5.jpg`);
  pressOffer();
  // No settling is needed, since a press reaches the share call synchronously, as a tap requires.
  expect(sheets.slice(1)).toEqual([["4.jpg", "5.jpg"]]);
});

test("a notice whose time passes behind another app, or beneath a sheet, is shown again", async () => {
  const { save, settle, closeSheet, news } = sheetSaver();
  await save("a.zip", 30);
  setPageHidden(true);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(news()).toBe("");
  setPageHidden(false);
  expect(news()).toBe(`${OFFER}a.zip`);
  // The notice gets its full 15 seconds again, not what was left of them.
  await vi.advanceTimersByTimeAsync(15_000);
  expect(news()).toBe("");

  await save("b.zip");
  await settle();
  await save("c.zip", 30);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(news()).toBe("");
  closeSheet();
  await settle();
  // a.zip is missing here because its notice ran out in plain view, so c.zip began a new list.
  expect(news()).toBe(`${OFFER}c.zip`);
});

test("the notice doesn't come back for a file that the user has saved by its own button", async () => {
  const { save, settle, sheets, closeSheet, news } = sheetSaver();
  for (const name of ["a.zip", "b.zip"]) await save(name, 30);
  for (const [name, left] of [
    ["a.zip", `${OFFER}b.zip`],
    ["b.zip", ""],
  ] as const) {
    // Each save makes a new file object, so the saver has to recognise the offered one by name and
    // size.
    await save(name);
    await settle();
    expect(sheets.pop()).toEqual([name]);
    closeSheet();
    await settle();
    expect(news()).toBe(left);
  }
});

const IOS = "Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko)";
const IPAD = "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko)";

// Only a name that runs from the closing bracket through Version to a final Safari counts as
// Safari's own. CriOS breaks it at the start, EdgiOS and YaBrowser in the middle, OPT at the end.
test.each([
  ["Safari", false, `${IOS} Version/17.0 Mobile/15E148 Safari/604.1`],
  ["Safari on an iPad", false, `${IPAD} Version/17.0 Safari/605.1.15`],
  ["Chrome", true, `${IOS} CriOS/120.0.6099.119 Mobile/15E148 Safari/604.1`],
  ["Chrome on an iPad", true, `${IPAD} CriOS/120 Version/11.1.1 Safari/605.1.15`],
  ["Edge", true, `${IOS} Version/17.0 EdgiOS/120.0.2210.126 Mobile/15E148 Safari/604.1`],
  ["Yandex", true, `${IOS} Version/17.0 YaBrowser/23.11.6.406.10 SA/3 Mobile/15E148 Safari/604.1`],
  ["Opera", true, `${IOS} Version/17.0 Mobile/15E148 Safari/604.1 OPT/4.5.0`],
  ["a page in another app", true, `${IOS} Mobile/15E148`],
])("on iOS, %s saves through the share sheet: %s", (_, expected, userAgent) => {
  const device = { userAgent, maxTouchPoints: 5, vendor: "Apple Computer, Inc.", canShare: () => true };
  fakeDevice(device);
  expect(isSavingBySheet()).toBe(expected);
  // Takes away one trait at a time, to show that the user agent alone never suffices.
  for (const lack of [{ canShare: () => false }, { vendor: "Google Inc." }]) {
    fakeDevice({ ...device, ...lack });
    expect(isSavingBySheet()).toBe(false);
  }
});
