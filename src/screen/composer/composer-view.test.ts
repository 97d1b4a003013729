/*
 * Draws the composer once for a given state and text, then reads the result from the page
 * elements. The cases cover the length limits, the reasons for a closed field, the precedence of
 * edit, reply and forward, and the list of scheduled posts.
 */
import { expect, test } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import { createAppLayout } from "../../core/layout/app-layout";
import type { AppState } from "../../core/model/app-state";
import { withoutInterruption } from "../../core/model/state/account/online";
import { signedInState } from "../../testing/app-store";
import { PEER_ID, SELF_ID } from "../../testing/messages";
import { createComposerView } from "./composer-view";

/**
 * The text goes into the field before the draw because the view reads its length from there, not
 * from the state.
 */
function drawn(overrides: Partial<AppState>, text = "") {
  const layout = createAppLayout(buildElement("div"), { iosStandalone: false });
  const state = signedInState(overrides);
  layout.input.value = text;
  createComposerView(layout)(withoutInterruption(state), state.selected, false);
  return { ...layout, textOf: (selector: string) => layout.inputWrap.querySelector(selector)?.textContent };
}

/**
 * The owner is the peer: an owner may write on the board and is exempt from a group's ban, so
 * neither refusal would show otherwise.
 */
const room = { id: "r", name: null, owner_id: PEER_ID, handle: null, description: null, rules: null };
const onBoard = { selected: { kind: "board", id: "r" } } as const;

// The limit is 4000 and the margin 200, so the warning starts at 3800. From 4001 on, the text is
// too long and no longer counts as near the limit.
test.each([
  [3799, false, false],
  [3800, true, false],
  [4000, true, false],
  [4001, false, true],
])("%i characters: near the limit %s, too long %s", (length, near, tooLong) => {
  const { inputWrap, sendBtn, textOf } = drawn({}, "я".repeat(length));
  expect(inputWrap.classList.contains("composer-near-limit")).toBe(near);
  expect(sendBtn.disabled).toBe(tooLong);
  expect(textOf(".composer-count")).toBe(`${length}/4000`);
});

test.each<[string, Partial<AppState>]>([
  ["Нет соединения", { conn: "connecting", authed: false, selfId: null }],
  ["На доске пишет только владелец", { ...onBoard, boards: [room] }],
  [
    "Вам запрещено писать в чате",
    { selected: { kind: "group", id: "r" }, groups: [{ ...room, post_banned: [SELF_ID] }] },
  ],
])("the field is closed with «%s»", (reason, overrides) => {
  const { input } = drawn(overrides);
  expect([input.disabled, input.placeholder]).toEqual([true, reason]);
});

test("a reply wins over a forward, and an edit hides both", () => {
  // Drafts and edits are matched to the open chat by this key; with another one the composer would
  // ignore them.
  const key = `dm:${PEER_ID}`;
  const drafts = { replyDraft: { key, preview: "вопрос", from: SELF_ID }, forwardDraft: { key, preview: "другое" } };
  expect(drawn(drafts).textOf("#composer-helper-title")).toBe("Ответ: Я");

  const { inputWrap, textOf } = drawn({ ...drafts, editing: { key, id: 7, prevDraft: "" } });
  expect(inputWrap.querySelector("#composer-helper.hidden")).not.toBeNull();
  expect(textOf("#composer-edit-text")).toBe("#7");
});

test("the board editor lists the twelve nearest posts and counts the rest", () => {
  // The times run backwards, from 15 for the first post down to 1 for the last. "Пост 14"
  // therefore comes first, and 15 − 12 leaves 3 to be counted.
  const posts = Array.from({ length: 15 }, (_, i) => ({
    id: `${i}`,
    boardId: "r",
    text: `Пост ${i}\nтекст`,
    scheduleAt: 15 - i,
    createdAt: 1,
  }));
  const { textOf } = drawn({ ...onBoard, boardComposerOpen: true, boardScheduledPosts: posts });
  expect([textOf(".board-sched-text"), textOf(".board-sched-more")]).toEqual(["Пост 14", "И ещё 3…"]);
});
