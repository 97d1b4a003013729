/*
 * Checks that the end of an edit, and not its start or a change of message, restores the
 * composer's text.
 */
import { expect, test, vi } from "vitest";
import { signedInStore } from "../../testing/app-store";
import { PEER_KEY } from "../../testing/messages";
import { installEditingInputRestore } from "./editing-input-restore";

test("the composer gets its text back when an edit ends, and only then", () => {
  const store = signedInStore({ input: "draft" });
  const setComposerText = vi.fn();
  installEditingInputRestore({ store, setComposerText });

  for (const id of [1, 2]) store.set({ editing: { key: PEER_KEY, id, prevDraft: "draft" } });
  expect(setComposerText).not.toHaveBeenCalled();

  // The extra `notify` changes nothing in the state, so it must not restore the text a second
  // time.
  store.set({ editing: null });
  store.notify();
  expect(setComposerText).toHaveBeenCalledExactlyOnceWith("draft");
});
