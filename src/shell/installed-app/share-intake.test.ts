import { expect, onTestFinished, test } from "vitest";
import type { AppState } from "../../core/model/app-state";
import { dispatchPwaEvent } from "../../core/platform/service-worker/window-events";
import { signedInStore } from "../../testing/app-store";
import { SELF_ID } from "../../testing/messages";
import { createPwaShareFeature } from "./share-intake";

const EMPTY_FILE = "Нельзя отправить пустой файл";
const CHAT = { kind: "dm", id: "7" } as const;
const ROOM = { id: "r", name: null, owner_id: "9", handle: null, description: null, rules: null };

const file = (name: string, content = "x") => new File([content], name);
const share = (payload: object) => dispatchPwaEvent("tolvira:pwa-share", payload);

function setUp(state: Partial<AppState> = {}) {
  const store = signedInStore({ selected: CHAT, ...state });
  const input = document.body.appendChild(document.createElement("textarea"));
  const sent: string[][] = [];
  const feature = createPwaShareFeature({
    store,
    input,
    setComposerText(text) {
      input.value = text;
    },
    showToast: (status) => store.set({ status }),
    sendFile({ name, size }, _, caption) {
      if (size === 0) store.set({ status: EMPTY_FILE });
      else sent.push([name, caption]);
      return size > 0;
    },
  });
  feature.installEventListeners();
  onTestFinished(feature.dispose);
  const change = async (patch: Partial<AppState>) => store.set(patch);
  return { store, input, sent, feature, change };
}

test("only accepted files are counted, and the first of them carries the caption", () => {
  const { store, sent } = setUp();
  share({ files: [file("empty", ""), file("a"), file("b")], title: " Смотри ", url: "https://x.test" });
  expect(sent).toEqual([
    ["a", "Смотри\nhttps://x.test"],
    ["b", ""],
  ]);
  expect(store.get().status).toBe("Поделиться: отправлено файлов — 2");
  share({ files: [file("empty", "")] });
  expect(store.get().status).toBe(EMPTY_FILE);
});

test.each<[string, Partial<AppState>]>([
  ["Нет соединения", { conn: "disconnected" }],
  ["Сначала войдите или зарегистрируйтесь", { authed: false }],
  ["Выберите контакт или чат слева", { selected: null }],
  ["На доске писать может только владелец", { selected: { kind: "board", id: "r" }, boards: [ROOM] }],
  [
    "Вам запрещено писать в чате",
    { selected: { kind: "group", id: "r" }, groups: [{ ...ROOM, post_banned: [SELF_ID] }] },
  ],
])("after %j a text waits for a chat that takes it", async (reason, state) => {
  const { store, input, change } = setUp(state);
  share({ text: "новое" });
  expect(store.get().status).toBe(reason);
  input.value = "старое";
  await change({ conn: "connected", authed: true, selected: CHAT });
  expect(input.value).toBe("старое\nновое");
  expect(store.get()).toMatchObject({ input: input.value, drafts: { "dm:7": input.value } });
});

test("the newest eight shares wait, and none outlives a logout", async () => {
  const { input, feature, change } = setUp({ authed: false });
  for (const text of "0123456789") share({ text });
  await change({ authed: true });
  expect(input.value).toBe([..."23456789"].join("\n"));

  await change({ selected: null });
  share({ text: "чужое" });
  feature.onLogout();
  await change({ selected: CHAT });
  expect(input.value).not.toContain("чужое");
});

test("an edit in progress takes neither a text nor a caption", () => {
  const { input, sent } = setUp({ editing: { key: "dm:7", id: 1, prevDraft: "" } });
  share({ text: "текст" });
  share({ text: "подпись", files: [file("a")] });
  expect(input.value).toBe("");
  expect(sent).toEqual([["a", ""]]);
});

test("the search page shares into the chat that it covers", () => {
  const { input, feature } = setUp({ page: "search" });
  expect(feature.tryAppendShareTextToSelected("найдено")).toBe(true);
  expect([input.value, document.activeElement]).toEqual(["найдено", input]);
});
