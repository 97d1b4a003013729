/*
 * Runs several callers against one lock name, with the browser's locks present, absent, refused or
 * answered with null. Callers stand in for tabs: each records its turn and holds the lock until
 * the test releases it.
 */
import { IDBFactory } from "fake-indexeddb";
import { expect, test, vi } from "vitest";
import { stubTabSharing } from "../testing/fakes/fake-tabs";
import { holdTabLock } from "./tab-lock";

type Hold = (lock: null) => unknown;

const refusal = () => Promise.reject(new DOMException("Not allowed here", "SecurityError"));

/** Each of the "tabs" notes when it gets the lock, and keeps it until it is released. */
function openTabs() {
  const holders: string[] = [];
  const releases = new Map<string, () => void>();
  // The promise returned to `holdTabLock` stays pending until `release` calls its stored resolver,
  // and the lock is kept that long.
  const ask = (tab: string, options?: { ifAvailable: true }) =>
    holdTabLock(
      "lock",
      () => {
        holders.push(tab);
        return new Promise<void>((release) => releases.set(tab, release));
      },
      options,
    );
  return { holders, ask, release: (tab: string) => releases.get(tab)?.() };
}

// Null keeps the navigator as `stubTabSharing` leaves it. The other three make `holdTabLock` fall
// back to the database.
test.each([
  ["gives locks", null],
  ["has no locks", {}],
  ["refuses locks", { locks: { request: refusal } }],
  ["answers without a lock", { locks: { request: async (_: string, __: object, hold: Hold) => hold(null) } }],
])("where the browser %s, one tab at a time has the lock", async (_, navigator) => {
  vi.useFakeTimers();
  stubTabSharing();
  if (navigator) vi.stubGlobal("navigator", navigator);
  vi.stubGlobal("indexedDB", new IDBFactory());
  const { holders, ask, release } = openTabs();
  for (const tab of ["a", "b", "c"]) void ask(tab);
  await vi.advanceTimersByTimeAsync(5000);
  expect(holders).toHaveLength(1);
  void ask("d", { ifAvailable: true });
  // In the database line, "d" has now waited longer than the 2000 ms allowed, so it passes its
  // turn on and never appears among the holders.
  await vi.advanceTimersByTimeAsync(5000);
  for (const count of [2, 3]) {
    release(holders.at(-1) ?? "");
    await vi.advanceTimersByTimeAsync(5000);
    expect(holders).toHaveLength(count);
  }
  expect(holders.toSorted()).toEqual(["a", "b", "c"]);
});

test("tabs that the browser keeps apart do not wait for each other", async () => {
  vi.stubGlobal("navigator", { locks: { request: refusal } });
  // Creating a database now fails as well, and then `hold` runs without any lock.
  vi.stubGlobal("indexedDB", null);
  const { holders, ask } = openTabs();
  for (const tab of ["a", "b"]) void ask(tab);
  await vi.waitFor(() => expect(holders).toEqual(["a", "b"]));
});
