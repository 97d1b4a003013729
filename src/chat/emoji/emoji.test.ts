/*
 * Checks the emoji picker from its catalogue up to the reaction that it sends. The search and
 * recents tests call plain functions on the real catalogue, so their expected counts depend on its
 * contents. The reaction test drives the popover with a store and a stubbed send, and compares
 * both what was sent and the state left behind.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import type { AppState } from "../../core/model/app-state";
import { signedInStore } from "../../testing/app-store";
import { incoming, PEER_KEY } from "../../testing/messages";
import { EMOJI_CATEGORIES, EMOJI_KEYWORDS, POPULAR_EMOJI } from "./emoji-catalogue";
import { createEmojiPopoverFeature } from "./emoji-popover";
import { loadEmojiRecents, rememberEmoji } from "./emoji-recents";
import { buildEmojiSections, filterEmojiSections } from "./emoji-sections";

const ALL_EMOJI = EMOJI_CATEGORIES.flatMap(({ items }) => items);

beforeEach(() => localStorage.clear());

test("the catalogue holds each emoji once, spelt as the keywords and the popular set spell it", () => {
  expect([ALL_EMOJI.length, new Set(ALL_EMOJI).size]).toEqual([590, 590]);
  expect(ALL_EMOJI).toEqual(expect.arrayContaining([...POPULAR_EMOJI, ...EMOJI_KEYWORDS.keys()]));
});

// A keyword stem has to contain the typed word, not the other way round: "улы" finds a section,
// while the longer "улыбка" finds nothing. Several words are alternatives, so "футбол луна" keeps
// what either of them names.
test.each([
  [" Heart ", { recent: 3, smileys: 2, symbols: 71 }],
  ["улы", { smileys: 86 }],
  ["улыбка", {}],
  ["футбол луна", { activity: 1, symbols: 1 }],
  ["🍕", { food: 1 }],
])("the query %j keeps %j", (query, sizes) => {
  const found = filterEmojiSections(buildEmojiSections([]), query);
  expect(Object.fromEntries(found.map(({ id, items }) => [id, items.length]))).toEqual(sizes);
});

test("recents survive a broken value, hold no duplicates and drop the oldest", () => {
  localStorage.setItem("tolvira:emoji_recents:v1", '{"not":"a list"}');
  // With room for 24, the 25th emoji pushes out the first. 😄 is already among those left, so
  // remembering it again only moves it to the front, and the other 23 follow, newest first.
  for (const emoji of [...ALL_EMOJI.slice(0, 25), "😄"]) rememberEmoji(emoji);
  const others = ALL_EMOJI.slice(1, 25).filter((emoji) => emoji !== "😄");
  expect(loadEmojiRecents()).toEqual(["😄", ...others.reverse()]);
});

// The message already carries the user's own 👍, so choosing that again sends null, which takes the
// reaction back, while 🔥 is sent as it is.
test.each<[string, string, Partial<AppState>, (string | null)[], object]>([
  ["a new emoji", "🔥", {}, ["🔥"], { open: false }],
  ["the own reaction", "👍", {}, [null], { open: false }],
  ["a message that is gone", "🔥", { conversations: {} }, [], { open: false }],
  ["no connection", "🔥", { conn: "disconnected" }, [], { open: false, status: "Нет соединения" }],
  ["no session", "🔥", { authed: false }, [], { open: true, modal: { kind: "auth" } }],
])("a reaction with %s", async (_, emoji, overrides, sent, outcome) => {
  const message = incoming(7, { reactions: { counts: { "👍": 1 }, mine: "👍" } });
  const store = signedInStore({ conversations: { [PEER_KEY]: [message] }, ...overrides });
  const send = vi.fn(() => true);
  const inputWrap = buildElement("div");
  const composer = { inputWrap, input: buildElement("textarea"), emojiButton: buildElement("button") };
  const popover = createEmojiPopoverFeature({ store, send, applyComposerInput: vi.fn(), ...composer });

  popover.openForReaction({ key: PEER_KEY, msgId: 7 });
  await vi.dynamicImportSettled();
  inputWrap.querySelector<HTMLElement>(`[data-emoji="${emoji}"]`)?.click();

  expect(send.mock.calls).toEqual(sent.map((value) => [{ type: "reaction_set", id: 7, emoji: value }]));
  expect({ ...store.get(), open: popover.isOpen() }).toMatchObject(outcome);
});
