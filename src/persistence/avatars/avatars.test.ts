/*
 * Tests the avatar modules together: what may be sent, how stored images and revisions are read
 * back, what happens on a full device, and what the feature tells the user when something fails.
 * Several tests write to `localStorage` directly, to play another tab or older data, and compare
 * that with what the store's functions answer. The feature runs on a signed-in store with a fake
 * `send`, so a lost connection is just a change of state.
 */
import { expect, test, vi } from "vitest";
import { avatarInitials } from "../../core/format/avatar-fallback";
import { ONLINE, OUTAGE, signedInStore } from "../../testing/app-store";
import { limitDeviceStorage } from "../../testing/fakes/storage-quota";
import { SELF_ID } from "../../testing/messages";
import { pngUrl } from "../../testing/pictures";
import { loadLastReadForUser, saveLastReadForUser } from "../stores/last-read";
import { createAvatarFeature } from "./avatar-feature";
import {
  getAvatarRev,
  getStoredAvatar,
  removeStoredAvatar,
  setAvatarRev,
  storeAvatar,
  storeFetchedAvatar,
} from "./avatar-store";
import { parseAvatarDataUrl } from "./avatar-transport";

/**
 * Decodes to zero bytes, not to a picture. That is enough for the transport check, which looks at
 * form, type and length; the store also reads the sides, so its tests use `pngUrl`.
 */
const image = (length: number, type = "png") => `data:image/${type};base64,${"A".repeat(length)}`;

// Digits go before letters, and of three digits the last two count: "a-12-3b" holds 1, 2, 3 and
// gives "23".
test.each([
  ["a-12-3b", "23"],
  ["ab7", "7"],
  ["anna", "AN"],
  [" ", "—"],
])("the user %j has the initials %s", (id, initials) => {
  expect(avatarInitials("dm", id)).toBe(initials);
});

test("the largest avatar that may be sent has 45 KiB", () => {
  // 61,440 characters × 3 / 4 = 46,080 bytes, which is exactly 45 × 1024. The upper-case type
  // comes back in lower case.
  expect(parseAvatarDataUrl(image(61_440, "PNG"))).toMatchObject({ mime: "image/png", bytes: 46_080 });
});

// Four more characters make 46,083 bytes, just over the limit. The last row has a quote and a
// bracket after valid Base64, so the pattern must match to the very end.
test.each([
  ["avatar_transport_too_large", image(61_444)],
  ["bad_avatar_mime", image(4, "svg+xml")],
  ["bad_avatar_data", `${image(4)}")`],
])("unfit data is refused with %s", (code, dataUrl) => {
  expect(() => parseAvatarDataUrl(dataUrl)).toThrow(code);
});

test("reads follow writes, removals and other tabs, but no deletion of the browser's data", () => {
  const [first, second] = [pngUrl(), pngUrl({ width: 64 })];
  // This miss is remembered, so the next read succeeds only because `storeAvatar` drops the
  // remembered answer.
  expect(getStoredAvatar("dm", "a")).toBeNull();
  storeAvatar("dm", "a", first);
  setAvatarRev("dm", "a", 3);
  expect([getStoredAvatar("dm", "a"), getAvatarRev("dm", "a")]).toEqual([first, 3]);

  // Written past the store, as another tab would do it. Without the event for this key, the store
  // would go on answering `first`.
  localStorage.setItem("tolvira_avatar:dm:a", second);
  dispatchEvent(new StorageEvent("storage", { key: "tolvira_avatar:dm:a" }));
  expect(getStoredAvatar("dm", "a")).toBe(second);
  localStorage.clear();
  // An event without a key stands for cleared storage. The remembered image stays, although
  // `localStorage` is now empty.
  dispatchEvent(new StorageEvent("storage"));
  expect(getStoredAvatar("dm", "a")).toBe(second);

  removeStoredAvatar("dm", "a");
  expect([getStoredAvatar("dm", "a"), getAvatarRev("dm", "a"), localStorage.length]).toEqual([null, 0, 0]);
});

test("a picture that an earlier version has stored is checked as well", () => {
  localStorage.setItem("tolvira_avatar:dm:b", "data:image/svg+xml;base64,PHN2Zy8+");
  expect(getStoredAvatar("dm", "b")).toBeNull();
});

test("on a full device pictures from the server give way to everything else, the oldest first", () => {
  const picture = pngUrl({ padding: 900 });
  // The order of the result is that of this array, not the age of the pictures.
  const storedIds = () => ["own", "a", "b", "c"].filter((id) => localStorage.getItem(`tolvira_avatar:dm:${id}`));
  limitDeviceStorage(4000);
  vi.useFakeTimers();
  storeAvatar("dm", "own", picture);
  for (const id of ["c", "b", "a"]) {
    storeFetchedAvatar(id, picture);
    // Moves the clock between the pictures, so that "c" is the oldest fetched one and "a" the
    // newest.
    vi.advanceTimersByTime(1000);
  }
  // A fetched picture pushes nothing out, so "d" is held in memory only. Its URL carries a mark,
  // which is why only a part of it is compared.
  storeFetchedAvatar("d", picture);
  expect([storedIds(), getStoredAvatar("dm", "d")]).toEqual([["own", "a", "b", "c"], expect.stringContaining("png")]);

  const marks = Object.fromEntries(Array.from({ length: 9 }, (_, index) => [`room:${index}`, { id: 7, ts: 1e9 }]));
  // The read marks need room and take that of "c", the oldest fetched picture. "own" is older
  // still, but it was stored as the user's choice and stays.
  saveLastReadForUser("u", marks);
  expect([storedIds(), loadLastReadForUser("u")]).toEqual([["own", "a", "b"], marks]);
});

test("in a full storage an avatar displaces copies of the history, never another avatar, or else lives in memory", () => {
  const [small, large] = [pngUrl({ padding: 100 }), pngUrl({ padding: 200 })];
  // Room for two small pictures and 100 more, so the 150 characters of history have to go before
  // the second picture fits. The large one could only fit in place of another avatar.
  limitDeviceStorage(2 * small.length + 100);
  storeAvatar("dm", "b", small);
  localStorage.setItem("tolvira_chat_history_v2:u", "x".repeat(150));
  storeAvatar("group", "c", small);
  storeAvatar("board", "d", large);
  expect([getStoredAvatar("dm", "b"), getStoredAvatar("group", "c")]).toEqual([small, small]);
  expect(localStorage.getItem("tolvira_avatar:group:c")).toBe(small);
  expect([getStoredAvatar("board", "d"), localStorage.getItem("tolvira_avatar:board:d")]).toEqual([large, null]);
});

// Neither file has a type. The text file fails by its name, while the photo passes by its
// upper-case ending and then exceeds the 6 MiB limit with its 7.
test.each([
  ["Нужен файл изображения", new File(["x"], "notes.txt")],
  ["Файл слишком большой для аватарки", new File([new Uint8Array(7 * 1024 * 1024)], "photo.JPG")],
])("an unfit file is refused with %j and nothing is sent", async (text, file) => {
  const store = signedInStore();
  await createAvatarFeature({ store, send: () => expect.unreachable() }).setProfileAvatar(file);
  expect(store.get().status).toBe(`Не удалось загрузить аватар: ${text}`);
});

test("an unfit picture for a contact is refused with its code", async () => {
  const store = signedInStore();
  createAvatarFeature({ store, send: () => expect.unreachable() }).pickAvatarFor("dm", "a");
  const chooser = document.querySelector("input") as HTMLInputElement;
  // A script cannot fill a file chooser by plain means, so the property itself is replaced before
  // the change is announced.
  Object.defineProperty(chooser, "files", { value: [new File(["x"], "notes.txt")] });
  chooser.dispatchEvent(new Event("change"));
  // Polled, because the encoder is loaded and run asynchronously after the choice.
  await expect.poll(() => store.get().status).toBe("Не удалось загрузить аватар: not_image");
});

test("a removal that could not be sent is not announced as under way", () => {
  const store = signedInStore();
  createAvatarFeature({ store, send: () => false }).clearProfileAvatar();
  expect(store.get().status).toBe("Нет соединения");
});

test("an own picture whose upload is lost each time gives way to the stored one", async () => {
  // The feature imports the same module lazily, so it gets this mock and no real picture has to be
  // decoded.
  vi.spyOn(await import("./avatar-encoder"), "encodeAvatarFromFile").mockResolvedValue(pngUrl());
  const store = signedInStore();
  const send = vi.fn(() => true);
  void createAvatarFeature({ store, send }).setProfileAvatar(new File(["x"], "me.png"));
  // In each round the picture is sent and shown, then the outage starts a repeat that waits until
  // the user is signed in again. After three sends no attempts are left, so the fourth call ends
  // the upload.
  for (const attempt of [1, 2, 3]) {
    await expect.poll(() => send.mock.calls.length).toBe(attempt);
    expect(getStoredAvatar("dm", SELF_ID)).toBe(pngUrl());
    store.set(OUTAGE);
    store.set(ONLINE);
  }
  await expect.poll(() => store.get().status).toBe("Не удалось загрузить аватар: Нет соединения");
  expect([getStoredAvatar("dm", SELF_ID), send.mock.calls.length]).toEqual([null, 3]);
});
