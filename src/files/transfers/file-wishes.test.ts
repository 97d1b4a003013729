/*
 * Checks when a file that was asked for to be shown loses its place in the viewer. Each row starts
 * with f1 open in a chat, asks for f2, makes one change to the store and reads what is left of
 * f2's wish.
 */
import { expect, test } from "vitest";
import type { AppState } from "../../core/model/app-state";
import { signedInStore } from "../../testing/app-store";
import { PEER, PEER_KEY } from "../../testing/messages";
import { buildFileViewerModalState } from "../viewer/viewer-record";
import { createFileWishes } from "./file-wishes";

const FILE = { name: "film.mp4", size: 1, mime: null, caption: null, chatKey: PEER_KEY, msgIdx: 0 };
const viewerOn = (fileId: string) =>
  buildFileViewerModalState(signedInStore().get(), { ...FILE, fileId, url: `blob:${fileId}` });

const VIEW = { ...FILE, fileId: "f2" };

// A view that is called off leaves `fetch: true` behind, so the file is still downloaded. The last
// two rows keep the view: a new modal for f1 and a new status line are not moves.
test.each<[string, Partial<AppState>, object]>([
  ["closes the viewer", { modal: null }, { fetch: true }],
  ["steps to another file", { modal: viewerOn("f3") }, { fetch: true }],
  ["leaves the chat", { selected: { kind: "dm", id: "300" } }, { fetch: true }],
  ["opens another page", { page: "profile" }, { fetch: true }],
  ["sees the same file from other bytes", { modal: viewerOn("f1") }, { view: VIEW }],
  ["only hears news", { status: "Скачивание: film.mp4" }, { view: VIEW }],
])("a file that is to be shown opens only if the user has not moved on: one who %s", (_, move, wanted) => {
  const store = signedInStore({ selected: PEER, modal: viewerOn("f1") });
  const wishes = createFileWishes(store);
  wishes.wantView(VIEW);
  store.set(move);
  expect(wishes.get("f2")).toEqual({ found: undefined, ...wanted });
});
