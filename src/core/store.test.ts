/*
 * Pins down how the store behaves when a subscriber writes the state or unsubscribes another
 * during a pass, and that `watch` and `once` withstand writes by their own actions. Calls are
 * synchronous, so each test checks its result at once.
 */
import { expect, test } from "vitest";
import { testStore } from "../testing/app-store";

test("a write from inside a subscriber runs a whole nested pass, and later subscribers see the newest state", () => {
  const store = testStore({ status: "" });
  const seen: string[] = [];
  store.subscribe(() => store.get().status === "outer" && store.set({ status: "nested" }));
  store.subscribe(() => seen.push(store.get().status));

  store.set({ status: "outer" });

  // The inner write notifies both subscribers before the outer pass reaches the second one, which
  // therefore reads "nested" twice and never "outer".
  expect(seen).toEqual(["nested", "nested"]);
});

test("a subscriber removed before its turn is skipped", () => {
  const store = testStore();
  const calls: string[] = [];
  store.subscribe(() => {
    calls.push("first");
    unsubscribeSecond();
  });
  const unsubscribeSecond = store.subscribe(() => calls.push("second"));

  store.notify();

  expect(calls).toEqual(["first"]);
});

test("a watcher acts once on each change of what it selects, even when it writes the store itself", () => {
  const store = testStore({ status: "" });
  const stop = store.watch(
    ({ authed }) => [authed],
    ({ authed }) => store.set((state) => ({ ...state, status: `${state.status}${authed ? "+" : "-"}` })),
  );

  for (const authed of [false, true, true, false]) store.set({ authed });
  stop();
  store.set({ authed: true });

  // The repeated `true` adds no sign, and neither does the write after `stop`.
  expect(store.get().status).toBe("+-");
});

test("an action that waits for a state runs once, even when it writes the store itself", () => {
  const store = testStore({ status: "" });
  store.once(
    (state) => state.authed,
    () => store.set((state) => ({ ...state, status: `${state.status}+` })),
  );

  for (const authed of [false, true, false, true]) store.set({ authed });

  // `once` unsubscribes before acting, so neither its own write nor the second `true` adds another
  // plus.
  expect(store.get().status).toBe("+");
});
