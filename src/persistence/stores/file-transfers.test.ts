import { expect, test } from "vitest";
import { fileTransfer } from "../../testing/file-transfers";
import {
  loadFileTransfersForUser,
  mergeFileTransfers,
  normalizeRuntimeTransfers,
  saveFileTransfersForUser,
} from "./file-transfers";

const KEY = "tolvira_file_transfers_v1:100";

test("only finished transfers that the server knows are stored, without what lives in memory", () => {
  saveFileTransfersForUser("100", [
    fileTransfer({ id: "a", status: "uploaded", url: "blob:a", acceptedBy: ["2"], receivedBy: ["2"] }),
    fileTransfer({ id: "b", status: "downloading" }),
    fileTransfer({ id: null, status: "error" }),
  ]);
  expect(loadFileTransfersForUser("100")).toEqual([fileTransfer({ id: "a", status: "uploaded", progress: 100 })]);

  saveFileTransfersForUser("100", [fileTransfer({ status: "downloading" })]);
  expect(localStorage.getItem(KEY)).toBeNull();
});

test.each([
  ["upload_failed", "error"],
  ["download_failed", "uploaded"],
  ["rejected (200)", "uploaded"],
])("a stored own file with the error %s counts as %s", (error, status) => {
  saveFileTransfersForUser("100", [fileTransfer({ direction: "out", status: "error", error })]);
  expect(loadFileTransfersForUser("100")[0]?.status).toBe(status);
});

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

test("the list in memory keeps the first record of each file, as the same object, and 200 in all", () => {
  const offering = fileTransfer({ id: null, localId: "one" });
  const others = Array.from({ length: 250 }, (_, index) => fileTransfer({ id: `f${index >> 1}` }));
  const list = normalizeRuntimeTransfers([offering, { ...offering, name: "twin" }, ...others], () => false);
  expect(list).toHaveLength(126);
  expect(list[0]).toBe(offering);
  const different = others.map((transfer, index) => ({ ...transfer, id: `g${index}` }));
  expect(normalizeRuntimeTransfers(different, () => false)).toHaveLength(200);
  expect(normalizeRuntimeTransfers(different, ({ id }) => id === "g249")).toHaveLength(201);
});

test("merging adds only records that are new under both ids", () => {
  const current = [fileTransfer({ id: "a", localId: "one" }), fileTransfer({ id: null, localId: "two" })];
  const known = [fileTransfer({ id: "a", localId: "x" }), fileTransfer({ id: "b", localId: "two" })];
  const fresh = fileTransfer({ id: null, localId: "three" });
  expect(mergeFileTransfers(current, known)).toBe(current);
  expect(mergeFileTransfers(current, [...known, fresh])).toEqual([...current, fresh]);
});
