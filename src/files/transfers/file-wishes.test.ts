import { expect, test } from "vitest";
import type { AppState } from "../../core/model/app-state";
import { signedInStore } from "../../testing/app-store";
import { PEER, PEER_KEY } from "../../testing/messages";
import { buildFileViewerModalState } from "../viewer/viewer-record";
import { createFileWishes } from "./file-wishes";

const FILE = { name: "film.mp4", size: 1, mime: null, caption: null, chatKey: PEER_KEY, msgIdx: 0 };
const viewerOn = (fileId: string) =>
  buildFileViewerModalState(signedInStore().get(), { ...FILE, fileId, url: `blob:${fileId}` });

test.each<[string, Partial<AppState>, boolean]>([
  ["closes the viewer", { modal: null }, false],
  ["steps to another file", { modal: viewerOn("f3") }, false],
  ["leaves the chat", { selected: { kind: "dm", id: "300" } }, false],
  ["only hears news", { status: "Скачивание: film.mp4" }, true],
])("a file that is to be shown is awaited until the user moves on: one who %s", (_, move, isAwaited) => {
  const store = signedInStore({ selected: PEER, modal: viewerOn("f1") });
  const wishes = createFileWishes(store);
  wishes.wantView({ ...FILE, fileId: "f2" });
  store.set(move);
  expect(wishes.isAsked("f2")).toBe(isAwaited);
});
