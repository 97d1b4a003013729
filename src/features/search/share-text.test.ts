/*
 * Checks the shared text for message hits and for directory hits, both against one state with a
 * group, a profile and a short conversation.
 */
import { expect, test } from "vitest";
import { signedInState } from "../../testing/app-store";
import { incoming, outgoing, PEER_ID } from "../../testing/messages";
import { formatSearchHistoryShareText, formatSearchServerShareText } from "./share-text";

const pdf = { kind: "file", name: "a.pdf", size: 1 } as const;
const state = signedInState({
  groups: [{ id: "7", name: "Походы", owner_id: null, handle: null, description: null, rules: null }],
  profiles: { [PEER_ID]: { id: PEER_ID, display_name: "Анна" } },
  conversations: { "room:7": [outgoing(1, { text: "привет" }), incoming(2, { text: "", attachment: pdf })] },
});

test("shared messages name their chat and sender, and a hit that is gone is left out", () => {
  // Index 9 names no message and must not leave a blank line between the others.
  const hits = [0, 9, 1].map((idx) => ({ target: { kind: "group", id: "7" } as const, idx }));
  expect(formatSearchHistoryShareText(state, hits)).toBe("Походы (#7) — Я: привет\nПоходы (#7) — Анна: PDF: a.pdf");
});

test("shared directory hits carry a name where one is known", () => {
  // Board 8 is not in the state, so its label is the bare number, while a person gets name and ID.
  const hits = [{ id: "7", group: true }, { id: "8", board: true }, { id: PEER_ID }];
  expect(formatSearchServerShareText(state, hits)).toBe(`Походы (#7)\n#8\nАнна (ID: ${PEER_ID})`);
});
