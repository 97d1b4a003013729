/*
 * Runs the whole files page against prepared states and checks the resulting elements and the
 * callbacks its buttons trigger. The helper showPage builds the page and draws a signed-in state
 * once; the tests then click, choose or feed in a changed state. They look at the page from
 * outside, through selectors, so renamed classes or attributes break them.
 */
import { expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import { MIB } from "../../core/units";
import { DEFAULT_AUTO_DOWNLOAD_PREFS, saveAutoDownloadPrefs } from "../../persistence/file-cache/auto-download-prefs";
import { signedInState } from "../../testing/app-store";
import { fileTransfer } from "../../testing/file-transfers";
import { SELF_ID } from "../../testing/messages";
import { createFilesPage } from "./files-page";

/**
 * Fake timers keep the page's delayed storage refresh from running in the middle of a test. The
 * callbacks that no test looks at share one mock.
 */
function showPage(overrides: Partial<AppState>) {
  vi.useFakeTimers();
  const ignore = vi.fn();
  const [onFileSend, onFileOfferAccept, onFileOfferReject] = [vi.fn(), vi.fn(), vi.fn()];
  const { root, update } = createFilesPage({
    onFileSend,
    onFileOfferAccept,
    onFileOfferReject,
    onClearCompleted: ignore,
    onAutoDownloadPrefsSave: ignore,
    onOpenUser: ignore,
  });
  const state = signedInState(overrides);
  update(state);
  const texts = (selector: string) => [...root.querySelectorAll(selector)].map((element) => element.textContent);
  // Changes are laid over the first state and not over the previous one, so whatever an earlier
  // call changed is back to its start unless it's passed again.
  const change = (changes: Partial<AppState>) => update({ ...state, ...changes });
  return { root, texts, change, onFileSend, onFileOfferAccept, onFileOfferReject };
}

test("transfers are grouped by direction, peer and time", () => {
  const sent = (localId: string) => fileTransfer({ localId, id: localId, direction: "out" });
  // The numbers in the ids act as times: 330000 and 230000 are close enough to share a group,
  // while 100000, another 130000 earlier, starts its own. The id without a number joins the first
  // group, which makes three files.
  const fileTransfers = [sent("ft-330000-3"), sent("ft-230000-2"), sent("ft-cache-x"), sent("ft-100000-1")];
  const received = fileTransfer({ localId: "ft-100000-0", direction: "in" });
  const { texts } = showPage({ fileTransfers: [...fileTransfers, received] });
  expect(texts(".files-group-title")).toEqual(["Отправлено · 3 файла", "Отправлено · 1 файл", "Получено · 1 файл"]);
});

test("each offer is answered by its own buttons", () => {
  // The second offer names a room that the state doesn't hold, so its id is shown; 1536 bytes are
  // 1.5 * 1024.
  const offer = (id: string, room: string | null) => ({ id, from: "7", name: `${id}.zip`, size: 1536, room });
  const page = showPage({ fileOffersIn: [offer("f1", null), offer("f2", "r1")] });
  expect(page.texts(".file-row-offer:last-child .file-meta")).toEqual(["От: 7", "Комната: r1", "Размер: 1.5 KB"]);
  page.root.querySelector<HTMLElement>(".file-row-offer:first-child .file-action-accept")?.click();
  page.root.querySelector<HTMLElement>(".file-row-offer:last-child .file-action-reject")?.click();
  // One call each also proves that neither button answered for the other offer.
  expect([page.onFileOfferAccept.mock.calls, page.onFileOfferReject.mock.calls]).toEqual([[["f1"]], [["f2"]]]);
});

test("progress is written into the row that is already there", () => {
  const transfer = fileTransfer({ status: "downloading", progress: 10 });
  const { root, change } = showPage({ fileTransfers: [transfer] });
  const bar = root.querySelector(".file-progress");
  change({ fileTransfers: [{ ...transfer, progress: 55 }] });
  // Compares identity: a redrawn row would hold a different bar even if it looked the same.
  expect(root.querySelector(".file-progress")).toBe(bar);
  expect(bar?.getAttribute("title")).toBe("Скачивание 55%");
});

test("a chosen target that disappears gives way to the open chat", () => {
  const group = (id: string) => ({ id, name: id, owner_id: SELF_ID, handle: null, description: null, rules: null });
  const [kept, left] = [group("g1"), group("g2")];
  const { root, change, onFileSend } = showPage({ groups: [kept, left], selected: { kind: "group", id: "g1" } });
  const select = root.querySelector("select");
  const send = () => root.querySelector<HTMLElement>(".files-send button")?.click();
  if (select) select.value = "group:g2";
  // Setting the value from a script fires no event, so the page has to be told.
  select?.dispatchEvent(new Event("change"));
  // A change that has nothing to do with the target must leave the choice standing, hence the
  // first send to g2.
  change({ friends: [] });
  send();
  // Now g2 is gone, and the next send has to go to the open chat g1.
  change({ groups: [kept] });
  send();
  expect(onFileSend.mock.calls.map(([, target]) => target.id)).toEqual(["g2", "g1"]);
});

test("the field names the open chat whenever a file would go there", () => {
  const { root, onFileSend } = showPage({ selected: { kind: "dm", id: "no-contact" } });
  const select = root.querySelector("select");
  expect(select?.value).toBe("dm:no-contact");
  // Choosing the empty entry falls back to the open chat, and the field must say so, not stay
  // blank.
  if (select) select.value = "";
  select?.dispatchEvent(new Event("change"));
  expect(select?.value).toBe("dm:no-contact");
  root.querySelector<HTMLElement>(".files-send button")?.click();
  // No file was picked, so the callback gets null beside the target.
  expect(onFileSend.mock.calls).toEqual([[null, { kind: "dm", id: "no-contact" }]]);
});

test("an unusual limit gets an option of its own, and signing out locks the settings", () => {
  // Saved before the page is shown, since the first update reads the preferences. 7 MiB is not
  // among the regular choices.
  saveAutoDownloadPrefs(SELF_ID, { ...DEFAULT_AUTO_DOWNLOAD_PREFS, photoMaxBytes: 7 * MIB });
  const { texts, change } = showPage({});
  expect(texts("[data-dynamic]")).toEqual(["Текущее: 7.0 MB"]);
  change({ authed: false });
  // Nobody's stored limit applies any more, so the extra option has to go.
  expect(texts("[data-dynamic]")).toEqual([]);
  expect(texts(".file-cache-info")).toEqual(["Кэш доступен после входа.", "Кэш доступен после входа."]);
  // Three download limits, two file cache settings and one history limit.
  expect(texts("select:disabled")).toHaveLength(6);
});
