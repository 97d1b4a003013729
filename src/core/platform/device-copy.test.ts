import { IDBFactory } from "fake-indexeddb";
import fc from "fast-check";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HOUR_MS } from "../units";
import { restoreLostValues } from "./device-copy";
import { createSafeStorage } from "./storage";

const KEYS = ["draft", "outbox"];
/** Longer than a start waits for its database. */
const LATE_MS = 6000;

type Database = "ready" | "late" | "hanging" | "refused";
type Values = Map<string, string>;

/** One browser profile. What its tabs store is in memory, until the browser happens to write all of it to the disk. */
function createProfile() {
  const factory = new IDBFactory();
  let disk: Values = new Map();
  let memory: Values = new Map();
  let shutdowns = 0;
  let lastValue = 0;
  let isFull = false;
  const stored = () => KEYS.map((key) => memory.get(key));
  let newest = stored();
  const faults: string[] = [];
  const tabs: ReturnType<typeof createSafeStorage>[] = [];

  /** The database of a tab that belongs to `session`, where nothing happens any more after a shutdown. */
  function openDatabase(kind: Database, session: number, request: IDBOpenDBRequest): IDBOpenDBRequest {
    if (kind === "ready") return request;
    const slow = Object.assign(new EventTarget(), { onupgradeneeded() {}, onsuccess() {} });
    Object.defineProperty(slow, "result", { get: () => request.result });
    request.onupgradeneeded = () => slow.onupgradeneeded();
    request.onsuccess = () => {
      if (kind === "late") setTimeout(() => session === shutdowns && slow.onsuccess(), LATE_MS);
    };
    return slow as never;
  }

  /** The first write that the disk refuses closes the database for good. */
  function closeWhenRefused(database: IDBDatabase, refuses: () => boolean): void {
    const begin = database.transaction.bind(database);
    database.transaction = (...options) => {
      const transaction = begin(...options);
      transaction.commit = () => {
        if (!refuses()) return;
        transaction.abort();
        database.close();
      };
      return transaction;
    };
  }

  /** A tab that lags does not see at once what the others have written. */
  async function open(kind: Database, { lags = false } = {}): Promise<void> {
    const session = shutdowns;
    let seen = lags ? disk : null;
    setTimeout(() => {
      seen = null;
    }, 20);
    let isStarting = true;
    const area = {
      getItem: (key: string) => (seen ?? memory).get(key) ?? null,
      setItem(key: string, value: string) {
        if (session !== shutdowns) throw new Error("The page is gone");
        // Each value is a higher number than those before it. The storage never throws, so the fault is told later.
        const before = memory.get(key) ?? "0";
        if (isStarting && KEYS.includes(key) && Number(value) < Number(before)) faults.push(`${before} → ${value}`);
        memory.set(key, value);
      },
      removeItem: (key: string) => void memory.delete(key),
    };
    const storage = createSafeStorage(() => area as Storage);
    // Neither does a page that is gone go on writing.
    const refuses = () => isFull || session !== shutdowns;
    vi.stubGlobal("indexedDB", {
      open(name: string, version: number) {
        if (kind === "refused" || refuses()) throw new DOMException("Not allowed here", "SecurityError");
        const request = factory.open(name, version);
        request.addEventListener("success", () => closeWhenRefused(request.result, refuses));
        return openDatabase(kind, session, request);
      },
    });
    await restoreLostValues(storage);
    isStarting = false;
    if (session === shutdowns) tabs.push(storage);
  }

  function write(key: string, tab = 0): void {
    if (tabs[tab % tabs.length]?.set(key, String(++lastValue))) newest = stored();
  }

  return {
    open,
    write,
    remove: (key: string) => tabs[0]?.remove(key),
    fillDisk() {
      isFull = true;
    },
    /** Each tab's next change brings along what the full disk has refused. */
    async makeRoom() {
      if (!isFull) return;
      isFull = false;
      for (const tab of tabs.keys()) write("draft", tab);
      await pass();
    },
    reachDisk() {
      disk = new Map(memory);
    },
    shutDown() {
      shutdowns += 1;
      tabs.length = 0;
      memory = new Map(disk);
    },
    faults,
    stored,
    newest: () => newest,
  };
}

/** Databases answer first, and then the clock goes on. */
async function pass(ms = 1): Promise<void> {
  for (let turn = 0; turn < 30; turn++) await new Promise((resolve) => setImmediate(resolve));
  await vi.advanceTimersByTimeAsync(ms);
}

beforeEach(() => void vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] }));
afterEach(() => void vi.useRealTimers());

test("a start after a shutdown finds what was set and removed last", async () => {
  const profile = createProfile();
  await profile.open("ready");
  for (const key of KEYS) profile.write(key);
  await pass();
  profile.reachDisk();
  const newest = ["3", undefined];
  profile.write("draft");
  profile.remove("outbox");
  expect(profile.stored()).toEqual(newest);
  await pass();
  profile.shutDown();
  expect(profile.stored()).toEqual(["1", "2"]);
  await Promise.all([profile.open("ready"), pass(LATE_MS)]);
  expect(profile.stored()).toEqual(newest);
});

test("a page that could not read the copies on a full disk writes nothing over them", async () => {
  const profile = createProfile();
  await profile.open("ready");
  for (const key of KEYS) profile.write(key);
  await pass();
  profile.shutDown();
  profile.fillDisk();
  await profile.open("ready");
  await profile.makeRoom();
  profile.shutDown();
  await Promise.all([profile.open("ready"), pass(LATE_MS)]);
  expect(profile.stored()).toEqual(["1", "2"]);
});

test("after a shutdown, a tab that lags gives back nothing over what another one has written", async () => {
  const profile = createProfile();
  await profile.open("ready");
  profile.write("draft");
  await pass();
  profile.shutDown();
  await Promise.all([profile.open("ready"), pass(LATE_MS)]);
  await profile.open("refused");
  // This tab makes no copy, so the former one is all that the next tab finds.
  profile.write("draft", 1);
  await Promise.all([profile.open("ready", { lags: true }), pass(LATE_MS)]);
  expect(profile.stored()).toEqual(profile.newest());
});

const ACTIONS = ["write", "write", "write", "open", "open", "pass", "reachDisk", "shutDown"] as const;

test.each<[string, Database[], ("putClockBack" | "fillDisk" | "pass")[]]>([
  ["that is sound", ["ready"], ["putClockBack"]],
  ["that a full disk closes", ["ready"], ["fillDisk"]],
  ["that can be late or missing", ["ready", "ready", "late", "hanging", "refused"], ["pass"]],
])("with a database %s, no start replaces a newer value by an older one", async (_, databases, more) => {
  const action = fc.constantFrom(...ACTIONS, ...more);
  const course = fc.array(fc.tuple(action, fc.nat(11)), { minLength: 5, maxLength: 40 });
  await fc.assert(
    fc.asyncProperty(course, async (steps) => {
      const profile = createProfile();
      for (const [name, number] of steps) {
        if (name === "open" || name === "shutDown") await profile.makeRoom();
        if (name === "write") profile.write(KEYS[number % 2] ?? "", number);
        else if (name === "pass") await pass(LATE_MS);
        else if (name === "putClockBack") vi.setSystemTime(Date.now() - HOUR_MS);
        else if (name === "open") {
          const opening = profile.open(databases[number % databases.length] ?? "ready");
          // Or the next tab starts at the same time.
          if (number < 9) await pass(LATE_MS).then(() => opening);
        } else profile[name]();
        await vi.advanceTimersByTimeAsync(1);
      }
      await profile.makeRoom();
      await pass(LATE_MS);
      profile.shutDown();
      await Promise.all([profile.open("ready"), pass(LATE_MS)]);
      expect(profile.faults).toEqual([]);
      if (databases.length === 1) expect(profile.stored()).toEqual(profile.newest());
    }),
    { numRuns: Number(process.env.MODEL_RUNS ?? 200) },
  );
});
