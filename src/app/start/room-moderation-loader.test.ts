/*
 * Checks the order and the timing of moderation calls made through the loader, before and after
 * its code arrives.
 */
import { expect, test, vi } from "vitest";
import { signedIn } from "../../testing/signed-in";
import { createRoomModerationLoader } from "./room-moderation-loader";

test("calls keep their order, and run after their caller also once the feature is loaded", async () => {
  const { store, send, sent } = signedIn();
  const moderation = createRoomModerationLoader({
    store,
    send,
    showToast() {},
    openConfirmModal() {},
    saveRoomInfo() {},
  });
  // Both calls come before the import has finished, and neither may be lost or overtake the other.
  moderation.onRoomRefresh("board", "b");
  moderation.onBlockToggle("a");
  await vi.waitFor(() => expect(sent).toMatchObject([{ type: "board_info" }, { type: "block_set" }]), {
    timeout: 4000,
  });

  moderation.onRoomRefresh("group", "g");
  // Still two: a loaded feature does not run the call before its caller goes on.
  expect(sent).toHaveLength(2);
  await vi.waitFor(() => expect(sent).toHaveLength(3));
});
