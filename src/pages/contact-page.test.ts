/*
 * Checks that the message button passes on the id of a viewed peer and does nothing on the user's
 * own page.
 */
import { expect, test, vi } from "vitest";
import { signedInStore } from "../testing/app-store";
import { PEER_ID, SELF_ID } from "../testing/messages";
import { createUserPage } from "./contact-page";

test("a profile offers a chat with its user, but one's own does not", () => {
  const onOpenChat = vi.fn();
  const { root, update } = createUserPage({ onOpenChat });
  for (const userViewId of [SELF_ID, PEER_ID]) {
    update(signedInStore({ userViewId }).get());
    // A disabled button ignores click(), so the first round adds no call.
    root.querySelector<HTMLElement>(".btn-primary")?.click();
  }
  expect(onOpenChat.mock.calls).toEqual([[PEER_ID]]);
});
