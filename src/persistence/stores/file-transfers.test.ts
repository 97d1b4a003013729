/*
 * Checks how file transfers are cleaned, limited, stored and merged. The tests that use storage
 * share one user's key in localStorage, so each writes its own list before it loads.
 */
import { expect, test } from "vitest";
import { fileTransfer } from "../../testing/file-transfers";
import {
  loadFileTransfersForUser,
  mergeFileTransfers,
  normalizeRuntimeTransfers,
  saveFileTransfersForUser,
} from "./file-transfers";

/**
 * The store's prefix, a colon and the user id. With a wrong key the check for null below would
 * pass without proving anything.
 */
const KEY = "tolvira_file_transfers_v1:100";

test("only finished transfers that the server knows are stored, without what lives in memory", () => {
  saveFileTransfersForUser("100", [
    fileTransfer({ id: "a", status: "uploaded", url: "blob:a", acceptedBy: ["2"], receivedBy: ["2"] }),
    fileTransfer({ id: "b", status: "downloading" }),
    fileTransfer({ id: null, status: "error" }),
  ]);
  // The record is rebuilt from a fixed set of fields, which drops the url and both receiver lists,
  // and an uploaded file gets progress 100.
  expect(loadFileTransfersForUser("100")).toEqual([fileTransfer({ id: "a", status: "uploaded", progress: 100 })]);

  // A running transfer is not stored, which leaves an empty list, and that removes the entry saved
  // above.
  saveFileTransfersForUser("100", [fileTransfer({ status: "downloading" })]);
  expect(localStorage.getItem(KEY)).toBeNull();
});

// The last two errors arose after the upload, so the server has the file: one names a failed
// download, the other ends in a closing bracket.
test.each([
  ["upload_failed", "error"],
  ["download_failed", "uploaded"],
  ["rejected (200)", "uploaded"],
])("a stored own file with the error %s counts as %s", (error, status) => {
  saveFileTransfersForUser("100", [fileTransfer({ direction: "out", status: "error", error })]);
  expect(loadFileTransfersForUser("100")[0]?.status).toBe(status);
});

// The first record is repaired: id, status and error are trimmed, 7.6 rounds to 8, 150 is clamped
// to 100 and the localId is built from the id. The second repeats its id, the third's id is no
// string, the fourth has an unknown direction and the last is no record.
test("stored records are repaired or dropped", () => {
  const transfers = [
    { id: " a ", status: " error ", direction: "in", size: "7.6", progress: 150, error: " x " },
    { id: "a", status: "complete", direction: "in" },
    { id: 5, status: "complete", direction: "in" },
    { id: "b", status: "complete", direction: "sideways" },
    "junk",
  ];
  localStorage.setItem(KEY, JSON.stringify({ v: 1, transfers }));
  expect(loadFileTransfersForUser("100")).toEqual([
    {
      localId: "ft-a",
      id: "a",
      name: "файл",
      size: 8,
      direction: "in",
      peer: "—",
      room: null,
      status: "error",
      progress: 100,
      error: "x",
    },
  ]);
});

test("the list in memory keeps the first record of each file, as the same object", () => {
  const offering = fileTransfer({ id: null, localId: "one" });
  // Shifting the index right by one gives neighbours the same id, so 250 records make 125 files;
  // with the offering, whose twin shares its localId, that is 126.
  const others = Array.from({ length: 250 }, (_, index) => fileTransfer({ id: `f${index >> 1}` }));
  const list = normalizeRuntimeTransfers([offering, { ...offering, name: "twin" }, ...others], () => false);
  expect(list).toHaveLength(126);
  expect(list[0]).toBe(offering);
});

test("of 250 photos that the client has fetched, the newest 200 and those that must last stay, and push out nothing else", () => {
  const finished = (id: string, name: string) => fileTransfer({ id, name, status: "complete", progress: 100 });
  const photos = Array.from({ length: 250 }, (_, index) => finished(`p${index}`, "photo.jpg"));
  const others = [
    finished("saved", "report.pdf"),
    finished("heard", "voice.ogg"),
    fileTransfer({ ...finished("sent", "photo.jpg"), direction: "out" }),
  ];
  // It stands first in the list, yet takes none of the 200 places, since running transfers are not
  // counted.
  const running = fileTransfer({ id: "running", name: "photo.jpg", status: "downloading" });
  const list = [running, ...photos, ...others];
  const kept = [...photos.slice(0, 200), ...others];
  expect(normalizeRuntimeTransfers(list, () => false)).toEqual([running, ...kept]);
  // The first 200 fit, and p249 stays only because the callback says that it must last.
  expect(normalizeRuntimeTransfers(photos, ({ id }) => id === "p249")).toHaveLength(201);

  saveFileTransfersForUser("100", list);
  expect(loadFileTransfersForUser("100")).toEqual(kept);
});

test("merging adds only records that are new under both ids", () => {
  const current = [fileTransfer({ id: "a", localId: "one" }), fileTransfer({ id: null, localId: "two" })];
  // Each record matches in just one of its two ids, and that is enough to leave it out.
  const known = [fileTransfer({ id: "a", localId: "x" }), fileTransfer({ id: "b", localId: "two" })];
  const fresh = fileTransfer({ id: null, localId: "three" });
  expect(mergeFileTransfers(current, known)).toBe(current);
  expect(mergeFileTransfers(current, [...known, fresh])).toEqual([...current, fresh]);
});
