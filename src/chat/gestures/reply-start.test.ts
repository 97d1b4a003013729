/*
 * Runs startReply in chats with different writing rights and checks that its result agrees with
 * whether the store then holds a reply draft.
 */
import { expect, test, vi } from "vitest";
import type { ChatTarget } from "../../core/model/chat-target";
import { signedInStore } from "../../testing/app-store";
import { incoming, PEER_ID, SELF_ID } from "../../testing/messages";
import { room } from "../../testing/rooms";
import { startReply } from "./reply-start";

test.each<[string, ChatTarget, boolean]>([
  ["in a group", { kind: "group", id: "open" }, true],
  ["in a group in which the user may not write", { kind: "group", id: "barred" }, false],
  ["on someone else's board", { kind: "board", id: "news" }, false],
])("a message %s can be answered only by those who may write", (_, selected, starts) => {
  // Both places that refuse belong to the peer. The group needs the user in post_banned to refuse,
  // while the board does so without any ban.
  const groups = [room("open"), room("barred", { owner_id: PEER_ID, post_banned: [SELF_ID] })];
  const store = signedInStore({ selected, groups, boards: [room("news", { owner_id: PEER_ID })] });
  const message = incoming(1);
  expect(startReply({ store, scheduleFocusComposer: vi.fn() }, { key: `room:${selected.id}`, message })).toBe(starts);
  expect(store.get().replyDraft !== null).toBe(starts);
});
