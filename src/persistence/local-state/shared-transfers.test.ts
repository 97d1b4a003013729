/*
 * Checks how tabs share stored upload records, with two tabs played by two stores over the same
 * storage. Each save merges a tab's own changes into the stored list, so the order of the saves
 * decides what each test covers.
 */
import { expect, test } from "vitest";
import type { FileTransfer } from "../../core/model/files";
import { signedInStore } from "../../testing/app-store";
import { fileTransfer } from "../../testing/file-transfers";
import { SELF_ID } from "../../testing/messages";
import { loadFileTransfersForUser, saveFileTransfersForUser } from "../stores/file-transfers";
import { createSharedTransfers } from "./shared-transfers";

const upload = (status: FileTransfer["status"]) => fileTransfer({ id: "up", direction: "out", status });
const download = fileTransfer({ id: "down", status: "complete" });
const stored = () => loadFileTransfersForUser(SELF_ID).map(({ id, status }) => `${id} ${status}`);

function openTab() {
  const store = signedInStore();
  const shared = createSharedTransfers(store);
  store.set({ fileTransfers: shared.load(SELF_ID) });
  // The default is read at each call, so `save()` stores the tab's current list again.
  function save(fileTransfers = store.get().fileTransfers): void {
    store.set({ fileTransfers });
    shared.save(SELF_ID);
  }
  return { store, save, adopt: () => shared.adopt(SELF_ID) };
}

test("a running upload is on record as failed, whatever another tab makes of its cached copy", () => {
  const [uploader, other] = [openTab(), openTab()];
  uploader.save([upload("uploading")]);
  other.save([download]);
  other.save([upload("complete"), download]);
  expect(stored()).toEqual(["down complete", "up error"]);

  // The uploader drops only its own record. It never had the download, so that one stays.
  uploader.save([]);
  expect(stored()).toEqual(["down complete"]);
});

test("a tab that opened during the upload neither keeps nor stores its failure once it is through", () => {
  const uploader = openTab();
  uploader.save([upload("uploading")]);
  // This tab loads the upload as "up error", because a running upload is stored that way.
  const late = openTab();
  uploader.save([upload("uploaded")]);
  late.save();
  late.adopt();
  expect([stored(), late.store.get().fileTransfers[0]?.status]).toEqual([["up uploaded"], "uploaded"]);
});

test("a finished upload is corrected again after another tab has stored its failure late", () => {
  const uploader = openTab();
  uploader.save([upload("uploading")]);
  const outdated = loadFileTransfersForUser(SELF_ID);
  uploader.save([upload("uploaded")]);
  saveFileTransfersForUser(SELF_ID, outdated);
  // The list equals what this tab last stored, so there is no edit to merge. Only the rule that a
  // finished upload stays finished can replace the outdated failure.
  uploader.save();
  expect(stored()).toEqual(["up uploaded"]);
});
