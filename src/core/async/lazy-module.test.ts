import { expect, test, vi } from "vitest";
import { lateBound } from "./late-bound";
import { deferredCommands, lazyModule } from "./lazy-module";

function recorder() {
  const said: string[] = [];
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
  await module.load();
  facade.say("три");

  expect(said).toEqual(["раз", "два", "три"]);
  expect(fetchFeature).toHaveBeenCalledOnce();
});

test("a failed load is reported, drops its calls and is tried again by the next one", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { said, feature } = recorder();
  const onError = vi.fn();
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

test("a late-bound method does nothing until its target exists, and then answers for it", () => {
  const { said, feature } = recorder();
  let target: typeof feature | undefined;
  const { say } = lateBound(() => target);

  say("рано");
  target = feature;

  expect(say("пора")).toBe(1);
  expect(said).toEqual(["пора"]);
});
