/*
 * Checks the texts and signs of a sidebar row: its second line, the reaction, the mention and the
 * presence line. The cases run the real functions on small states and concentrate on limits such
 * as blank drafts, tied reactions, read marks and rounded ages.
 */
import { expect, test } from "vitest";
import type { ChatTarget } from "../../../core/model/chat-target";
import type { LastReadMark } from "../../../core/model/chat-view";
import type { ChatMessage } from "../../../core/model/message";
import { signedInState } from "../../../testing/app-store";
import { BASE_TS, incoming, outgoing, PEER_ID, SELF_ID } from "../../../testing/messages";
import { mentionForKey } from "./mentions";
import { contactPresenceLine } from "./presence-line";
import { buildSidebarRowPreview } from "./row-preview";

const withFile = (name: string) => incoming(1, { attachment: { kind: "file", name, size: 1 } });

function preview(kind: ChatTarget["kind"], message: ChatMessage, draft = "") {
  // The same message lies under both keys, so the kind alone decides which conversation is read.
  // The draft belongs to the direct chat.
  const conversations = { "dm:x": [message], "room:x": [message] };
  return buildSidebarRowPreview(signedInState({ conversations, drafts: { "dm:x": draft } }), { kind, id: "x" });
}

// Each case gives the kind, the message, the draft and the expected line. The first draft is a
// single space, which must not hide the message; the system message has no sender, so no name
// precedes it.
test.each<[ChatTarget["kind"], ChatMessage, string, string | null]>([
  ["dm", incoming(1, { text: " раз\n два " }), " ", "раз два"],
  ["dm", outgoing(1, { text: "да" }), "", "Вы: да"],
  ["group", incoming(1, { text: "да" }), "", `${PEER_ID}: да`],
  ["group", incoming(1, { kind: "sys", from: "", text: "Вошёл" }), "", "Вошёл"],
  ["dm", outgoing(1, { text: " " }), "", null],
  ["dm", withFile("A.JPG"), "", "Фото"],
  ["dm", withFile(""), "", "Файл: файл"],
  ["dm", incoming(1), "я".repeat(100), `Черновик: ${"я".repeat(71)}…`],
])("the second line of a %s row, case %#", (kind, message, draft, sub) => {
  expect(preview(kind, message, draft).sub).toBe(sub);
});

test("a row shows the leading reaction to the user's own message only", () => {
  // "🔥" and "🎉" tie at 2, and the one listed first is expected.
  const reactions = { counts: { "👍": 1, "🔥": 2, "🎉": 2 } };
  expect(preview("dm", outgoing(1, { reactions })).reactionEmoji).toBe("🔥");
  expect(preview("dm", incoming(1, { reactions })).reactionEmoji).toBeNull();
});

test.each<[string, LastReadMark, boolean]>([
  ["@Anna, привет", { id: 0, ts: 0 }, true],
  ["@annabel", { id: 0, ts: 0 }, false],
  ["@anna", { id: 4, ts: BASE_TS + 9 }, true],
  ["@anna", { id: 5, ts: 0 }, false],
  ["@anna", { id: 0, ts: BASE_TS + 5 }, false],
])("%s under the read mark %o is a mention: %s", (text, mark, expected) => {
  const state = signedInState({
    profiles: { [SELF_ID]: { id: SELF_ID, handle: "@anna" } },
    conversations: { "room:x": [incoming(5, { text })] },
    lastRead: { "room:x": mark },
  });
  expect(mentionForKey(state, "room:x")).toBe(expected);
});

// Ages are rounded down: 90 seconds is 1.5 minutes and reads as 1, and 23.5 hours reads as 23. A
// time 5 seconds ahead of the clock has a negative age and counts as just now.
test.each([
  [-5, "был(а) только что"],
  [90, "был(а) 1 мин назад"],
  [23.5 * 3600, "был(а) 23 ч назад"],
])("a contact seen %d seconds ago reads %s", (seconds, text) => {
  const friend = { id: "1", online: false, unread: 0, last_seen_at: Date.now() - seconds * 1000 };
  expect(contactPresenceLine(friend, undefined)).toBe(text);
});
