// @vitest-environment node
import { mkdtempSync, renameSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { loadDatabase, saveDatabase } from "./database";

vi.mock(import("node:fs"), async (importOriginal) => {
  const fs = await importOriginal();
  return { ...fs, renameSync: vi.fn(fs.renameSync) };
});

test("a file that another program has open for a moment is replaced after that", () => {
  const directory = mkdtempSync(join(tmpdir(), "database-"));
  onTestFinished(() => rmSync(directory, { recursive: true, maxRetries: 3 }));
  vi.mocked(renameSync).mockImplementationOnce(() => {
    throw Object.assign(new Error("operation not permitted"), { code: "EPERM" });
  });

  saveDatabase(directory, { ...loadDatabase(directory), lastMessageId: 7 });
  expect(loadDatabase(directory).lastMessageId).toBe(7);
});
