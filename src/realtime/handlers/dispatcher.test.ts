/*
 * Checks the routing of frames as a whole rather than single handlers. The list of types comes
 * from the handler groups themselves, so a newly added handler is covered without a change here.
 * The tests look for types claimed twice, unknown types, overlong texts, and random fields that
 * could damage the state.
 */
import fc from "fast-check";
import { expect, test } from "vitest";
import type { AppState } from "../../core/model/app-state";
import { incoming, outboxEntry, PEER_ID, PEER_KEY, SELF_ID, unsent } from "../../testing/messages";
import { signedIn } from "../../testing/signed-in";
import { HANDLER_GROUPS } from "./dispatcher";

/**
 * Duplicates are kept on purpose: the comparison with a Set below depends on them.
 */
const TYPES = HANDLER_GROUPS.flatMap((group) => Object.keys(group));

const FIELDS =
  `id session reason ok active entries count latest server_version pwa_push_public_key from to room peer user
  text ts message up_to_id counts emoji attachment reply forward rows friends groups boards group board group_id board_id
  members name handle mime data prefs results online`.split(/\s+/);

test("no frame type has two owners", () => {
  expect(new Set(TYPES).size).toBe(TYPES.length);
});

// "constructor" and "__proto__" exist on every plain object, so a careless lookup would find
// something to call. toBe demands the very same state object, not just an equal one.
test.each(["", "pong", "constructor", "__proto__"])("the unknown type '%s' changes nothing", (type) => {
  const { store, receive, sent } = signedIn();
  const before = store.get();
  receive({ type });
  expect(store.get()).toBe(before);
  expect(sent).toEqual([]);
});

/**
 * Three characters repeated 100,000 times make 300,000, with Cyrillic and Hebrew letters mixed.
 */
const ENDLESS = "я\u05d0 ".repeat(100_000);

test.each([
  { type: "message_blocked", to: PEER_ID, reason: ENDLESS },
  { type: "error", message: ENDLESS },
  { type: "message_edited", ok: false, reason: ENDLESS },
  { type: "group_rename_result", ok: true, name: ENDLESS },
])("the endless text of $type is cut, so that it cannot freeze the page", (frame) => {
  const { store, receive } = signedIn();
  receive(frame);
  const { status, conversations } = store.get();
  // The beginning must survive, so dropping the whole text would fail too.
  expect(status).toContain("я\u05d0");
  expect(JSON.stringify([status, conversations]).length).toBeLessThan(2000);
});

/**
 * NaN gets a kind of its own, because typeof would let it pass as a number.
 */
const kindOf = (value: unknown) => (Array.isArray(value) ? "list" : Number.isNaN(value) ? "NaN" : typeof value);

/** The fields that no longer hold the kind of value they began with. Null may come and go. */
function spoiledFields(before: AppState, after: AppState): string[] {
  const kinds = new Map(Object.entries(before).map(([name, value]) => [name, value === null ? null : kindOf(value)]));
  const spoiled = Object.entries(after).filter(([name, value]) => {
    const kind = kinds.get(name);
    // Undefined is refused even where null is fine. A field that did not exist before has no kind,
    // so it counts as spoiled unless it is null.
    return value === undefined || (value !== null && kind !== null && kind !== kindOf(value));
  });
  return spoiled.map(([name]) => name);
}

test("frames with missing or mistyped fields leave the state valid", () => {
  const plain = fc.constantFrom<unknown>(null, true, false, 0, 1, -2.5, "", " ", "7", SELF_ID, PEER_ID, [], [null], {});
  const fieldsOf = (value: fc.Arbitrary<unknown>) =>
    fc.dictionary(fc.constantFrom(...FIELDS), value, { size: "max", maxKeys: 25 });
  // Drawn once, from a fixed seed: a fresh record for every field would make the test many times slower.
  const nested = fc.constantFrom(...fc.sample(fieldsOf(plain), { numRuns: 30, seed: 1 }));
  const fields = fieldsOf(fc.oneof(plain, plain, nested, fc.tuple(nested, plain)));

  for (const type of TYPES) {
    const applies = fc.property(fields, (frame) => {
      // Each run starts from a chat with a received message, an unsent one and its outbox entry,
      // so that handlers have something to change.
      const { store, receive } = signedIn({
        conversations: { [PEER_KEY]: [incoming(1), unsent("a")] },
        outbox: { [PEER_KEY]: [outboxEntry("a")] },
      });
      const before = store.get();
      receive({ ...frame, type });
      expect(spoiledFields(before, store.get()), type).toEqual([]);
    });
    // The type is passed as the message of the check above, so a failure names its frame.
    fc.assert(applies, { numRuns: 25 });
  }
}, 60_000);
