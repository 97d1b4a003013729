/*
 * Checks that the file runtime loader holds early commands and frames through a failed load,
 * delivers them in order, and drops them on reset. Both tests use a loader whose first fetch is
 * rejected and whose next one gives the runtime.
 */
import { expect, test, vi } from "vitest";
import { fileRuntime, settle } from "../../../testing/file-runtime";
import { createFileRuntimeLoader } from "./file-runtime-loader";

function loaderThatFailsOnce() {
  const app = fileRuntime();
  const fetchRuntime = vi.fn(async () => app.files).mockRejectedValueOnce(new Error("offline"));
  const loader = createFileRuntimeLoader(fetchRuntime);
  const receive = (type: string, fields = {}) =>
    loader.fileRuntime.handleFileMessage({ type, file_id: "f1", ...fields });
  return { ...app, loader, receive };
}

test("commands and frames that come before the runtime reach it in order, also after a failed load", async () => {
  const { loader, receive, record, store } = loaderThatFailsOnce();
  loader.fileGet.enqueue("f1");
  expect([receive("file_download_begin", { name: "a.bin", size: 2 }), receive("message")]).toEqual([true, false]);
  await settle();
  // The first load has failed by now, so the beginning of the download is still held and no record
  // exists.
  expect(record()).toBeUndefined();

  // Two bytes, matching the size of 2 announced in file_download_begin.
  receive("file_chunk", { data: btoa("ab") });
  receive("file_download_complete");
  await settle(3000);
  expect(store.get().status).toBe("Файл готов: a.bin");
});

test("what was held is dropped at logout", async () => {
  const { loader, requested } = loaderThatFailsOnce();
  loader.fileGet.enqueue("f1");
  await settle();
  loader.fileRuntime.reset();
  // Asked for after the reset, so it shows that the loader still takes commands once its hold is
  // emptied.
  loader.fileGet.enqueue("f2");
  await settle(3000);
  expect(requested()).toEqual(["f2"]);
});
