/*
 * Checks which of several tabs alerts, by starting several notifiers in one document. They share
 * the page's focus and visibility, the fake channel and localStorage, so a tab that differs in
 * focus or visibility is played by a hand-written bus message. The clock is faked, and the tests
 * step it to the limits of staleness and of the alert window.
 */
import { IDBFactory } from "fake-indexeddb";
import { beforeEach, expect, test, vi } from "vitest";
import { setPageHidden, stubTabSharing } from "../../testing/fakes/fake-tabs";
import { loadNotifiedMarks } from "./notified-marks";
import { startTabNotifier } from "./tab-notifier";

const setFocused = (focused: boolean) => vi.spyOn(document, "hasFocus").mockReturnValue(focused);

beforeEach(() => void vi.useFakeTimers());

test("with no tab in focus the leader alone sounds and notifies, and nobody toasts", async () => {
  const { settle } = stubTabSharing();
  setFocused(false);
  const tabs = [startTabNotifier("a"), startTabNotifier("b")];
  await settle();
  // Each kind of alert has its own mark, such as "sound:k" and "system:k", so asking for one does
  // not use up "k" for the next.
  expect(tabs.map((tab) => tab.shouldPlaySound("k"))).toEqual([true, false]);
  expect(tabs.map((tab) => tab.shouldShowSystemNotification("k"))).toEqual([true, false]);
  expect(tabs.map((tab) => tab.shouldShowToast("k"))).toEqual([false, false]);
});

test("a focused tab silences the leader until its presence goes stale", async () => {
  const { settle } = stubTabSharing();
  setFocused(false);
  const leader = startTabNotifier("a");
  const payload = { instance_id: "b", visible: true, focused: true, ts: Date.now() };
  new BroadcastChannel("tolvira_notify_bus_v1").postMessage({ type: "presence", payload });
  await settle();
  expect([leader.shouldPlaySound("k"), leader.shouldShowSystemNotification("k")]).toEqual([false, false]);
  // Presence counts as live up to and including 12000 ms, so one more makes it stale. The refusals
  // above left no mark, because focus is checked before anything is marked, and "k" can still
  // sound.
  await vi.advanceTimersByTimeAsync(12_001);
  expect(leader.shouldPlaySound("k")).toBe(true);
});

test("an event is used up for every tab, and across a reload, for two minutes", async () => {
  const { settle } = stubTabSharing();
  setFocused(true);
  const [first, second] = [startTabNotifier("a"), startTabNotifier("b")];
  // A blank key is refused before it is marked. The toast for "k" does not use up its sound.
  expect([first.shouldShowToast(" "), first.shouldShowToast("k"), first.shouldPlaySound("k")]).toEqual([
    false,
    true,
    true,
  ]);
  await settle();
  // The second tab knows of the toast from the bus, whereas "c" starts only now and can know of it
  // only from the stored marks.
  expect([second.shouldShowToast("k"), startTabNotifier("c").shouldShowToast("k")]).toEqual([false, false]);
  // The window is open while the age is below 120000 ms, so at exactly that age the key is free
  // again.
  await vi.advanceTimersByTimeAsync(120_000);
  expect(second.shouldShowToast("k")).toBe(true);
});

test.each([
  ["keeps the lead while it is visible", false, true],
  ["gives way once it is hidden", true, false],
])("a leader that a visible tab asks for the lead %s", async (_, hidden, leads) => {
  const { settle } = stubTabSharing();
  const leader = startTabNotifier("a");
  await settle();
  setPageHidden(hidden);
  const payload = { instance_id: "b", visible: true, ts: Date.now() };
  new BroadcastChannel("tolvira_notify_bus_v1").postMessage({ type: "want_leader", payload });
  await settle();
  expect(leader.getSnapshot().leader).toBe(leads);
});

test("without locks the leader keeps its lease alive", async () => {
  stubTabSharing();
  vi.stubGlobal("navigator", {});
  vi.stubGlobal("indexedDB", new IDBFactory());
  const first = startTabNotifier("a");
  await vi.advanceTimersByTimeAsync(2500);
  const second = startTabNotifier("b");
  for (let step = 0; step < 12; step++) {
    await vi.advanceTimersByTimeAsync(2500);
    expect([first.getSnapshot().leader, second.getSnapshot().leader]).toEqual([true, false]);
  }
});

test("only the newest 800 marks of the last day are kept", () => {
  // The stamps rise by 1 ms from k0 to k799, so "new" makes 801 recent marks and k0, the oldest,
  // has to go. "stale" falls out by age, being 1 ms over a day old.
  const recent = Array.from({ length: 800 }, (_, n) => [`k${n}`, Date.now() - 1000 + n]);
  const stored = { ...Object.fromEntries(recent), stale: Date.now() - 86_400_001 };
  localStorage.setItem("tolvira_notify_notified_v1", JSON.stringify(stored));
  loadNotifiedMarks().stamp("new", Date.now());
  // Loading again shows what was stored, not what the first instance holds in memory.
  const marks = loadNotifiedMarks();
  expect(["stale", "k0", "k1", "new"].map((mark) => marks.stampOf(mark) > 0)).toEqual([false, false, true, true]);
});
