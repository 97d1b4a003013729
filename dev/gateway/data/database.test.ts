// @vitest-environment node
import { spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { loadDatabase, saveDatabase } from "./database";

test("a file that can't be replaced for a moment is replaced after that", () => {
  const directory = mkdtempSync(join(tmpdir(), "database-"));
  onTestFinished(() => rmSync(directory, { recursive: true, maxRetries: 3 }));
  const db = loadDatabase(directory);
  // No system replaces a folder by a file.
  const obstacle = join(directory, "database.bin");
  mkdirSync(obstacle);
  // It has to be another process: `saveDatabase` blocks this thread between its tries, so a timer
  // set here could not fire in time. The folder goes after about 100 ms, well within the 50
  // retries spaced 100 ms apart.
  spawn(process.execPath, ["-e", "setTimeout(() => fs.rmdirSync(process.argv[1]), 100)", obstacle]);

  saveDatabase(directory, { ...db, lastMessageId: 7 });
  expect(loadDatabase(directory).lastMessageId).toBe(7);
});
