/*
 * Hashes the seed with a running counter to get repeatable 32-bit numbers. The helpers draw from
 * that one counter, so a seed gives the same choices only while the calls keep their order and
 * sizes.
 */
import { createHash } from "node:crypto";

/** Chance that repeats itself for the same seed. */
export function createDice(seed: string) {
  let throws = 0;
  const next = () => createHash("sha256").update(`${seed}:${throws++}`).digest().readUInt32BE();

  function shuffled<Item>(items: readonly Item[]): Item[] {
    // Each item gets its rank once, before sorting, so the comparisons stay consistent.
    const ranked = items.map((item) => ({ item, rank: next() }));
    return ranked.sort((a, b) => a.rank - b.rank).map(({ item }) => item);
  }

  function one<Item>(items: readonly Item[]): Item {
    const [item] = shuffled(items);
    if (item === undefined) throw new Error("There is nothing to choose from");
    return item;
  }

  return {
    shuffled,
    one,
    either: <Item>(first: Item, second: Item) => (next() % 2 === 0 ? first : second),
    /** At least one of the items. */
    some: <Item>(items: readonly Item[]) => shuffled(items).slice(next() % items.length),
  };
}

export type Dice = ReturnType<typeof createDice>;
