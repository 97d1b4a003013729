import { expect, test } from "vitest";
import { avatarInitials } from "../../core/format/avatar-fallback";
import { signedInStore } from "../../testing/app-store";
import { limitDeviceStorage } from "../../testing/fakes/storage-quota";
import { createAvatarFeature } from "./avatar-feature";
import { getAvatarRev, getStoredAvatar, removeStoredAvatar, setAvatarRev, storeAvatar } from "./avatar-store";
import { parseAvatarDataUrl } from "./avatar-transport";

const image = (length: number, type = "png") => `data:image/${type};base64,${"A".repeat(length)}`;

test.each([
  ["a-12-3b", "23"],
  ["ab7", "7"],
  ["anna", "AN"],
  [" ", "—"],
])("the user %j has the initials %s", (id, initials) => {
  expect(avatarInitials("dm", id)).toBe(initials);
});

test("the largest avatar that may be sent has 45 KiB", () => {
  expect(parseAvatarDataUrl(image(61_440, "PNG"))).toMatchObject({ mime: "image/png", bytes: 46_080 });
});

test.each([
  ["avatar_transport_too_large", image(61_444)],
  ["bad_avatar_mime", image(4, "svg+xml")],
  ["bad_avatar_data", `${image(4)}")`],
])("unfit data is refused with %s", (code, dataUrl) => {
  expect(() => parseAvatarDataUrl(dataUrl)).toThrow(code);
});

test("reads follow writes, removals and other tabs", () => {
  expect(getStoredAvatar("dm", "a")).toBeNull();
  storeAvatar("dm", "a", image(4));
  setAvatarRev("dm", "a", 3);
  expect([getStoredAvatar("dm", "a"), getAvatarRev("dm", "a")]).toEqual([image(4), 3]);

  localStorage.setItem("tolvira_avatar:dm:a", image(8));
  dispatchEvent(new StorageEvent("storage", { key: "tolvira_avatar:dm:a" }));
  expect(getStoredAvatar("dm", "a")).toBe(image(8));

  removeStoredAvatar("dm", "a");
  expect([getStoredAvatar("dm", "a"), getAvatarRev("dm", "a"), localStorage.length]).toEqual([null, 0, 0]);
});

test("in a full storage an avatar displaces copies of the history, never another avatar, or else lives in memory", () => {
  limitDeviceStorage(300);
  storeAvatar("dm", "b", image(100));
  localStorage.setItem("tolvira_chat_history_v2:u", "x".repeat(150));
  storeAvatar("group", "c", image(100));
  storeAvatar("board", "d", image(200));
  expect([getStoredAvatar("dm", "b"), getStoredAvatar("group", "c")]).toEqual([image(100), image(100)]);
  expect(localStorage.getItem("tolvira_avatar:group:c")).toBe(image(100));
  expect([getStoredAvatar("board", "d"), localStorage.getItem("tolvira_avatar:board:d")]).toEqual([image(200), null]);
});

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
  Object.defineProperty(chooser, "files", { value: [new File(["x"], "notes.txt")] });
  chooser.dispatchEvent(new Event("change"));
  await expect.poll(() => store.get().status).toBe("Не удалось загрузить аватар: not_image");
});

test("a removal that could not be sent is not announced as under way", () => {
  const store = signedInStore();
  createAvatarFeature({ store, send: () => false }).clearProfileAvatar();
  expect(store.get().status).toBe("Нет соединения");
});
