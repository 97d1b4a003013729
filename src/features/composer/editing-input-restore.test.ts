import { expect, test, vi } from "vitest";
import { signedInStore } from "../../testing/app-store";
import { PEER_KEY } from "../../testing/messages";
import { installEditingInputRestore } from "./editing-input-restore";

test("the composer gets its text back when an edit ends, and only then", () => {
  const store = signedInStore({ input: "draft" });
  const input = document.createElement("textarea");
  const autosizeInput = vi.fn();
  installEditingInputRestore({ store, input, autosizeInput, scheduleBoardEditorPreview: vi.fn() });

  input.value = "edited";
  for (const id of [1, 2]) store.set({ editing: { key: PEER_KEY, id, prevDraft: "draft" } });
  expect(input.value).toBe("edited");

  store.set({ editing: null });
  store.set({});
  expect(input.value).toBe("draft");
  expect(autosizeInput).toHaveBeenCalledOnce();
});
