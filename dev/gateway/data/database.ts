import { createECDH } from "node:crypto";
import { existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { deserialize, serialize } from "node:v8";
import type { Database } from "./records";

// The structured-clone format keeps maps, sets and shared references, so the records need no mapping.
const FILE_NAME = "database.bin";
const REPLACE_TRIES = 50;
const REPLACE_DELAY_MS = 100;

export function loadDatabase(dataDir: string): Database {
  const path = join(dataDir, FILE_NAME);
  if (existsSync(path)) return deserialize(readFileSync(path));
  return {
    users: new Map(),
    sessions: new Map(),
    rooms: new Map(),
    chats: new Map(),
    messages: new Map(),
    files: new Map(),
    // A new member's read mark is the last id given out, and the client ignores a mark of 0.
    lastMessageId: 1,
    pushPublicKey: createECDH("prime256v1").generateKeys("base64url"),
  };
}

/** Windows refuses while another program has the file open, as a virus scanner does for a moment. */
function replaceFile(newPath: string, path: string, triesLeft = REPLACE_TRIES): void {
  try {
    renameSync(newPath, path);
  } catch (error) {
    if (triesLeft === 0) throw error;
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, REPLACE_DELAY_MS);
    replaceFile(newPath, path, triesLeft - 1);
  }
}

export function saveDatabase(dataDir: string, db: Database): void {
  const path = join(dataDir, FILE_NAME);
  // Renaming is atomic: a process that dies while writing leaves the previous copy whole.
  writeFileSync(`${path}.new`, serialize(db));
  replaceFile(`${path}.new`, path);
}
