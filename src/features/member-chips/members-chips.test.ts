/*
 * Runs the member field inside a real "add members" dialog, from typed text to resolved ids.
 * `openField` opens the dialog, installs the feature and records the lookups it sends; nothing
 * replies until a test calls `answer`. Time is faked, so lookup timeouts happen just when a test
 * moves the clock.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { RoomKind } from "../../core/model/chat-target";
import { ONLINE, OUTAGE } from "../../testing/app-store";
import { find, openDialog, press, typeInto } from "../../testing/dialog-screen";
import { parseMemberToken } from "./member-tokens";
import { createMembersChipsFeature } from "./members-chips";

const ENTRY = "#members-add-entry";

async function openField(targetKind: RoomKind = "group") {
  const dialog = await openDialog({ kind: "members_add", targetKind, targetId: "grp-1", title: "Чат" });
  // Follows the awaited dialog, so that opening runs on real timers, and precedes the feature,
  // whose timers must be fake.
  vi.useFakeTimers();
  const asked: string[] = [];
  const chips = createMembersChipsFeature({
    store: dialog.store,
    chatHost: dialog.host,
    sendSearch: (query) => asked.push(query),
  });
  chips.installEventListeners();
  const field = chips.fields.members_add;
  // Returns whether the chips claimed the answer as their own.
  const answer = (query: string, ...results: object[]) =>
    chips.handleSearchResultMessage({ type: "search_result", query, results });
  return { ...dialog, field, asked, answer, resolve: () => field.resolve(field.tokens()) };
}

const chipStates = () =>
  [...document.querySelectorAll<HTMLElement>(".chip")].map(({ dataset }) => `${dataset.token} ${dataset.status}`);

afterEach(() => {
  vi.useRealTimers();
});

// Four digits are too few for an id, while five are enough. One letter among the digits makes the
// word a handle, as "12a45" shows.
test.each([
  ["1234", "invalid", "1234"],
  ["12345", "id", "123-45"],
  ["1112-22333", "id", "111-222-333"],
  ["@Blue.Fox", "handle", "@bluefox"],
  ["12a45", "handle", "@12a45"],
  ["@ab", "invalid", "@ab"],
  ["Вера", "invalid", "Вера"],
])("%s is read as %s %s", (text, kind, value) => {
  expect(parseMemberToken(text)).toEqual({ kind, value });
});

test("a list of ids is split before the unfinished one is grouped", async () => {
  await openField();
  typeInto(ENTRY, "111-222-333 444555666,111222333 12 7778");
  // 111222333 is the first id written without dashes, so it gets no second chip.
  expect(chipStates()).toEqual(["111-222-333 pending", "444-555-666 pending", "12 invalid"]);
  expect(find(ENTRY).value).toBe("777-8");
});

test("lookups go out one at a time, and the form resolves once all are found", async () => {
  const { asked, answer, resolve } = await openField();
  typeInto(ENTRY, "@vera 111222333 @lost ");
  expect(asked).toEqual(["@vera"]);
  // The group is passed over, and the handle stands for the next result, 555-555-555.
  answer("@vera", { id: "grp-2", group: true }, { id: "555-555-555" });
  // The near match 111-222-334 is ignored; the exact one is not a contact, which in a group means
  // "warn".
  answer("111-222-333", { id: "111-222-334" }, { id: "111-222-333", friend: false });
  expect(resolve()).toEqual({ ok: false, reason: "pending", pending: ["@lost"] });

  vi.advanceTimersByTime(2500);
  expect(answer("@lost", { id: "1" })).toBe(false);
  expect(chipStates()).toEqual(["@vera ok", "111-222-333 warn", "@lost bad"]);
  expect(resolve()).toEqual({ ok: false, reason: "invalid", invalid: ["@lost"] });

  find(".chip-remove[data-token='@lost']").click();
  // "warn" does not block the form, and the handle is replaced by the id found for it.
  expect(resolve()).toEqual({ ok: true, members: ["555-555-555", "111-222-333"] });
});

test("a board takes people who are not contacts", async () => {
  const { answer } = await openField("board");
  typeInto(ENTRY, "@vera ");
  answer("@vera", { id: "1", friend: false });
  expect(chipStates()).toEqual(["@vera ok"]);
});

test("Enter commits before it submits; Backspace reopens the last chip, whose answer is then swallowed", async () => {
  const { actions, answer } = await openField();
  typeInto(ENTRY, "vera");
  // The first Enter turns "vera" into a chip and is stopped there; the second meets an empty entry
  // and reaches the form.
  press("Enter");
  expect([chipStates(), actions.onMembersAdd.mock.calls]).toEqual([["@vera pending"], []]);
  press("Enter");
  expect(actions.onMembersAdd).toHaveBeenCalledOnce();

  press("Backspace");
  // Forgetting a token leaves its record in `sentLookupExpiry`, so the answer is still claimed but
  // brings back no chip.
  expect([answer("@vera", { id: "1" }), chipStates(), find(ENTRY).value]).toEqual([true, [], "@vera"]);
});

test("lookups wait for the connection, and one that was lost with it is repeated", async () => {
  const { store, field, asked } = await openField();
  typeInto(ENTRY, "@vera ");
  store.set(OUTAGE);
  typeInto(ENTRY, "@gleb ");
  // Being offline has ended the open question, so the elapsed timeout marks nothing as "bad".
  vi.advanceTimersByTime(2500);
  expect(chipStates()).toEqual(["@vera pending", "@gleb pending"]);
  store.set(ONLINE);
  field.drain();
  expect(asked).toEqual(["@vera", "@vera"]);
});
