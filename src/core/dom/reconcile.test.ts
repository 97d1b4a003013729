/*
 * Checks that redrawing keeps DOM nodes alive: `setChildren` leaves the nodes that stay in place,
 * the cache hands back the same element between sweeps, and `buildByCopying` clones one original.
 */
import { expect, test } from "vitest";
import { buildElement } from "./build-element";
import { buildByCopying, createElementCache, setChildren } from "./reconcile";

test("children that stay are never taken out of the page", () => {
  const [a, b, c, d] = ["a", "b", "c", "d"].map((text) => buildElement("p", {}, [text]));
  const parent = buildElement("div", {}, [a, b, c]);
  const observer = new MutationObserver(() => {});
  observer.observe(parent, { childList: true });

  // Only "a" is removed; "d" then goes in before "b", and the null is skipped.
  setChildren(parent, [d, b, null, c]);

  expect(parent.textContent).toBe("dbc");
  // `takeRecords` reads the queued mutations at once. Moving "b" or "c" would also show up here,
  // as a removal.
  expect(observer.takeRecords().flatMap((record) => [...record.removedNodes])).toEqual([a]);
});

test("a cached element lasts while its inputs are the same and it is drawn in every pass", () => {
  const cache = createElementCache();
  const draw = (key: string, input: unknown) => {
    const element = cache.get(key, [input], () => buildElement("p"));
    cache.sweep();
    return element;
  };
  const first = draw("a", 1);

  expect(draw("a", 1)).toBe(first);
  const changed = draw("a", 2);
  expect(changed).not.toBe(first);
  // This pass draws only "b", so its sweep drops "a", and the same input 2 then builds a new
  // element.
  draw("b", 1);
  expect(draw("a", 2)).not.toBe(changed);
});

test("a repeated piece is built once, and its copies are independent", () => {
  const built: string[] = [];
  const render = buildByCopying((name: string) => {
    built.push(name);
    return buildElement("b", {}, [name]);
  });
  render("Анна").textContent = "changed";
  expect(["Борис", "Анна", "Борис"].map((name) => render(name).textContent)).toEqual(["Борис", "Анна", "Борис"]);
  expect(built).toEqual(["Анна", "Борис"]);
});
