/*
 * Checks how calls fare that come before a lazy module is loaded. Commands from `deferredCommands`
 * are dropped by a failed load or a changed subject, while callers of `want` and `holdCalls` wait
 * through failures until a retry succeeds. The last test covers `lateBound`, which does not wait
 * but throws.
 */
import { expect, test, vi } from "vitest";
import { holdCalls } from "./held-calls";
import { lateBound } from "./late-bound";
import { deferredCommands, lazyModule } from "./lazy-module";

function recorder() {
  const said: string[] = [];
  // `push` returns the new length, so the first `say` answers 1.
  return { said, feature: { say: (text: string) => said.push(text) } };
}

test("early calls share one fetch and run in order; later ones run at once", async () => {
  const { said, feature } = recorder();
  const fetchFeature = vi.fn(async () => feature);
  const module = lazyModule(fetchFeature);
  const facade = deferredCommands(module);

  facade.say("раз");
  facade.say("два");
  expect(said).toEqual([]);
  // Joins the load that the first command began. The commands attached to it earlier, so both have
  // run when this resumes.
  await module.load();
  facade.say("три");

  expect(said).toEqual(["раз", "два", "три"]);
  expect(fetchFeature).toHaveBeenCalledOnce();
});

test("a command that had to wait is dropped when it would act on something else", async () => {
  const { said, feature } = recorder();
  let subject = "первое сообщение";
  const module = lazyModule(async () => feature);
  const facade = deferredCommands(module, () => subject);
  facade.say("раз");
  subject = "второе сообщение";
  facade.say("два");
  await module.load();
  // The module is here by now, so the command runs at once and the subject has no time to change.
  facade.say("три");
  expect(said).toEqual(["два", "три"]);
});

test("a failed load is reported, drops its calls and is tried again by the next one", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { said, feature } = recorder();
  const onError = vi.fn();
  // Only the first fetch fails; later ones use the implementation given to `vi.fn`.
  const fetchFeature = vi.fn(async () => feature).mockRejectedValueOnce(new Error("offline"));
  const module = lazyModule(fetchFeature, { onError });
  const facade = deferredCommands(module);

  facade.say("потеряно");
  expect(await module.load()).toBeNull();
  facade.say("дошло");
  await module.load();

  expect(said).toEqual(["дошло"]);
  expect(onError).toHaveBeenCalledOnce();
});

test("what a drawn page waits for is tried again with growing pauses, however often the page is drawn", async () => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const fetchFeature = vi.fn().mockRejectedValue(new Error("offline"));
  // The news of a failure is itself drawn.
  const module = lazyModule<string>(fetchFeature, { onError: draw });
  const drawn: unknown[] = [];
  function draw(): void {
    drawn.push(module.want(draw) ?? (module.hasFailed() ? "сбой" : "ждём"));
  }

  draw();
  // The first failure is followed by a pause of 2000 ms and the second by 4000, so the fetches
  // come at 0, 2000 and 6000 ms.
  for (const [ms, fetches] of [
    [1999, 1],
    [1, 2],
    [3999, 2],
    [1, 3],
  ] as const) {
    await vi.advanceTimersByTimeAsync(ms);
    // An extra draw during a pause must not fetch. It also adds no second waiter, because the
    // waiting callbacks form a set.
    draw();
    expect(fetchFeature).toHaveBeenCalledTimes(fetches);
  }

  fetchFeature.mockResolvedValue("страница");
  // Ends the 8000 ms pause after the third failure and resets the count, so the next draw fetches
  // at once and reads as waiting, not failed.
  module.startAfresh();
  draw();
  expect(drawn.at(-1)).toBe("ждём");
  await vi.advanceTimersByTimeAsync(0);
  expect([drawn.at(-1), fetchFeature.mock.calls.length]).toEqual(["страница", 4]);
});

test("held calls outlast a failed load and run in order, but for those that were cleared", async () => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { said, feature } = recorder();
  const calls = holdCalls(lazyModule(vi.fn(async () => feature).mockRejectedValueOnce(new Error("offline"))));
  const say = (text: string) => calls.run((loaded) => loaded.say(text));

  say("забыто");
  // Empties the line but leaves the load running, so the next call joins it.
  calls.clear();
  say("раз");
  // Lets the first load fail; the retry pause is still to run.
  await vi.advanceTimersByTimeAsync(0);
  say("два");
  expect(said).toEqual([]);

  await vi.runAllTimersAsync();
  say("три");
  expect(said).toEqual(["раз", "два", "три"]);
});

test("a late-bound method answers for its target, and a call that comes before the target fails loudly", () => {
  const { feature } = recorder();
  let target: typeof feature | undefined;
  // Taking the method out early is fine, since the target is looked up at each call.
  const { say } = lateBound(() => target, "speaker");

  expect(() => say("рано")).toThrow("speaker.say was called before speaker was built");
  target = feature;
  expect(say("пора")).toBe(1);
});
