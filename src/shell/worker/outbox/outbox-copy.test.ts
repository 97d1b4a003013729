// @vitest-environment node
import "fake-indexeddb/auto";
import { beforeEach, expect, test, vi } from "vitest";
import { clearOutboxForUser, getAllOutboxItems } from "./database";
import { flushOutboxQueue } from "./flush";
import { storeOutboxCopy } from "./mirror";

// Must run ahead of the imports, because a module may read `self` while loading.
vi.hoisted(() => Object.assign(globalThis, { self: globalThis }));

const NOW = 1_800_000_000_000;
const register = vi.fn(async () => {});
let windows: object[];

// The fake database outlives each test, so both users are emptied first. Only Date is faked, which
// leaves the database's own scheduling running.
beforeEach(async () => {
  windows = [];
  register.mockClear();
  vi.useFakeTimers({ toFake: ["Date"], now: NOW });
  vi.stubGlobal("registration", { sync: { register } });
  vi.stubGlobal("clients", { matchAll: async () => windows });
  await Promise.all(["anna", "boris"].map(clearOutboxForUser));
});

/**
 * The least that makes a message sendable. `fields` comes last, so it can override any of it.
 */
const entry = (localId: string, fields = {}) => ({ localId, text: "Привет", to: "7", ts: 1, ...fields });
const mirror = (userId: string, entries: unknown[]) => storeOutboxCopy(userId, { "dm:7": entries });
const storedIds = async () => (await getAllOutboxItems()).map(({ id }) => id);

/**
 * Flushes with a sender that accepts the whole batch, so what it returns is also marked as sent
 * and is left out of the next flush.
 */
async function flushedLocalIds(): Promise<string[]> {
  const handed: string[] = [];
  await flushOutboxQueue(async (batch) => {
    handed.push(...batch.map(({ localId }) => localId));
    return batch.map(({ id }) => id);
  });
  return handed;
}

test("of two quick mirrors only the later stays, and other users keep theirs", async () => {
  await mirror("boris", [entry("b")]);
  // Neither mirror waits for the other. Each finds and replaces in a single transaction, so the
  // later one sees "old" and deletes it.
  await Promise.all([mirror("anna", [entry("old")]), mirror("anna", [entry("new")])]);
  // Records come back in the order of their ids, so Anna's is first although Boris's was stored
  // before it.
  expect(await storedIds()).toEqual(["anna:dm:7:new", "boris:dm:7:b"]);
});

test("when a full disk has closed the database, the next mirror is stored all the same", async () => {
  // Only the first transaction fails, so "refused" is lost. The second mirror opens the database
  // anew and does not meet the closed connection.
  vi.spyOn(IDBDatabase.prototype, "transaction").mockImplementationOnce(function (this: IDBDatabase) {
    this.close();
    throw new DOMException("The database is closing", "InvalidStateError");
  });
  for (const localId of ["refused", "next"]) await mirror("anna", [entry(localId)]);
  expect(await storedIds()).toEqual(["anna:dm:7:next"]);
});

test("a mirror skips what cannot be sent, and asks for a sync only while something waits", async () => {
  // The first has no recipient, the second only blank text, and null holds no fields at all. The
  // sent one is stored, but gives no reason for a sync.
  await mirror("anna", [entry("a", { to: "" }), entry("b", { text: " " }), null, entry("c", { status: "sent" })]);
  expect(await storedIds()).toEqual(["anna:dm:7:c"]);
  expect(register).not.toHaveBeenCalled();
  await mirror("anna", [entry("d")]);
  expect(register).toHaveBeenCalledWith("tolvira-outbox-sync");
});

test("a flush takes only the messages that are due", async () => {
  // Both limits are inclusive: a message may go up to 1200 ms ahead of its schedule, and again
  // once 900 ms have passed since the last attempt. One millisecond beyond either, 1201 or 899,
  // keeps it waiting.
  await mirror("anna", [
    entry("almost-due", { scheduleAt: NOW + 1200 }),
    entry("later", { scheduleAt: NOW + 1201 }),
    entry("just-tried", { lastAttemptAt: NOW - 899 }),
    entry("rested", { lastAttemptAt: NOW - 900 }),
    entry("when-online", { whenOnline: true }),
  ]);
  expect(await flushedLocalIds()).toEqual(["almost-due", "rested"]);
});

test("a flush yields to an open page, then takes the eight oldest, each once", async () => {
  // Times fall from 100 for "a" to 91 for "j", so the oldest is the last in the list. The first
  // flush takes "j" to "c", and "b" (99) then goes before "a" (100).
  await mirror(
    "anna",
    [..."abcdefghij"].map((id, index) => entry(id, { ts: 100 - index })),
  );
  windows = [{}];
  expect(await flushedLocalIds()).toEqual([]);
  windows = [];
  expect(await flushedLocalIds()).toEqual([..."jihgfedc"]);
  // Goes well past the retry pause, so it is their sent status, and not a recent attempt, that
  // keeps the first eight out.
  vi.advanceTimersByTime(5000);
  expect(await flushedLocalIds()).toEqual([..."ba"]);
});

test("by itself the worker calls nothing sent", async () => {
  await mirror("anna", [entry("a")]);
  // The default sender accepts no ids, so nothing is marked and the attempt is not counted either.
  await flushOutboxQueue();
  expect(await getAllOutboxItems()).toMatchObject([{ status: "queued", attempts: 0 }]);
});
