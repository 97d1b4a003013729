/*
 * Checks what a cached copy does to a transfer and to a pending offer, and when the object URLs of
 * transfers are freed. The last test works through a real store, because the release follows from
 * state changes and not from a call.
 */
import { expect, test } from "vitest";
import { blobOfObjectUrl, createObjectUrl } from "../../core/platform/object-urls";
import { signedInStore } from "../../testing/app-store";
import { fileTransfer } from "../../testing/file-transfers";
import { withCachedFile } from "./cached-copy";
import { createFileTransferStateFeature, withCachedCopy } from "./transfer-state";

test("a cached copy completes a download, but not a failed upload", () => {
  const meta = { name: "a.png", size: 3, mime: "image/png" };
  const failed = fileTransfer({ status: "error", error: "upload_failed" });
  expect(withCachedCopy(failed, "blob:a", meta)).toMatchObject({ status: "complete", error: null, url: "blob:a" });
  // `toEqual` on the whole record shows that an outgoing transfer gains nothing but the address:
  // its error and status stay.
  expect(withCachedCopy({ ...failed, direction: "out" }, "blob:a", meta)).toEqual({
    ...failed,
    direction: "out",
    url: "blob:a",
  });
});

test("a cached copy takes its offer off the list", () => {
  const meta = { name: "a.png", size: 3, mime: "image/png" };
  const state = signedInStore({ fileOffersIn: [{ ...meta, id: "f1", from: "7", room: null }] }).get();
  expect(withCachedFile(state, { fileId: "f1", url: "blob:a", meta }).fileOffersIn).toEqual([]);
});

test("an address that no record holds any more is freed, but not under the open viewer", () => {
  const address = () => createObjectUrl(new Blob(["x"]));
  const urls = { replaced: address(), viewed: address(), kept: address() };
  // Lists the ids whose first address still leads to a blob; a freed one yields an empty array,
  // which `flatMap` drops.
  const live = () => Object.entries(urls).flatMap(([id, url]) => (blobOfObjectUrl(url) ? id : []));
  const place = { chatKey: null, msgIdx: null, prevIdx: null, nextIdx: null, openedAtMs: 0 };
  const store = signedInStore({
    fileTransfers: Object.entries(urls).map(([id, url]) => fileTransfer({ id, url })),
    modal: { kind: "file_viewer", url: urls.viewed, name: "a", size: 1, mime: null, caption: null, ...place },
  });
  const { updateTransferByFileId } = createFileTransferStateFeature({ store, scheduleSaveFileTransfers() {} });

  // The record stays but gets another address, so the first one is held by nobody.
  updateTransferByFileId("replaced", (transfer) => ({ ...transfer, url: address() }));
  store.set({ fileTransfers: store.get().fileTransfers.filter(({ id }) => id !== "viewed") });
  expect(live()).toEqual(["viewed", "kept"]);
  // Closing the viewer is the state change that lets the second address go.
  store.set({ modal: null });
  expect(live()).toEqual(["kept"]);
});
