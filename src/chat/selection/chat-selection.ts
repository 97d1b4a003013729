/*
 * Changes the selection of messages in a chat and keeps it in step with the conversation. The
 * selected keys live in the store, while the anchor stays in this closure. Toggles and ranges all
 * write through withSelectedKeys, and a store subscription afterwards removes keys whose messages
 * have gone.
 */
import { type ChatMessage, messageSelectionKey } from "../../core/model/message";
import { selectedConversationKey } from "../../core/model/state/selected-chat";
import { createChangeDetector } from "../../core/same-inputs";
import type { Store } from "../../core/store";
import { type HeldMessage, locateHeldMessage } from "./held-message";
import { getSelectedKeys, isWorthSelecting, selectableKeys, withSelectedKeys } from "./selectable";

/** Which messages are selected, and the anchor from which a shift-click extends the selection. */
export function createChatSelectionFeature({ store }: { store: Store }) {
  let anchor: HeldMessage | null = null;
  const linesChanged = createChangeDetector();

  /** A message that is gone, whoever has deleted it, leaves the selection. The anchor lasts as long as the selection. */
  function dropGoneMessages(): void {
    const { chatSelection, conversations } = store.get();
    if (!chatSelection) anchor = null;
    // The subscription runs on every store change, so the keys are compared only when the lines of
    // the selected chat differ from those last seen.
    if (!chatSelection || !linesChanged(conversations[chatSelection.key])) return;
    const { key, ids } = chatSelection;
    // A conversation that is no longer there gives an empty set, so all its keys count as gone.
    const present = new Set(conversations[key]?.map(messageSelectionKey));
    const gone = ids.filter((id) => !present.has(id));
    if (gone.length > 0) store.set((state) => withSelectedKeys(state, key, gone, false));
  }
  store.subscribe(dropGoneMessages);

  function keysInRange(key: string, a: number, b: number): string[] {
    const lines = store.get().conversations[key] ?? [];
    // The ends may come in either order and both are included: 5 and 2 give slice(2, 6). The zero
    // floors matter because slice counts a negative bound from the end of the list.
    return selectableKeys(lines.slice(Math.max(0, Math.min(a, b)), Math.max(0, a + 1, b + 1)));
  }

  function setChatSelectionRangeValue(key: string, a: number, b: number, value: boolean): void {
    store.set((state) => withSelectedKeys(state, key, keysInRange(key, a, b), value));
  }

  /** Completes a range that is not wholly selected, and deselects one that is. */
  function toggleChatSelectionRange(key: string, a: number, b: number): void {
    const selected = getSelectedKeys(store.get(), key);
    const isWhole = keysInRange(key, a, b).every((messageKey) => selected.includes(messageKey));
    setChatSelectionRangeValue(key, a, b, !isWhole);
  }

  /** Also takes a scheduled message, which is selected in order to be sent at once. */
  function toggleChatSelection(key: string, message: ChatMessage): void {
    const messageKey = messageSelectionKey(message);
    if (!messageKey) return;
    const isSelected = getSelectedKeys(store.get(), key).includes(messageKey);
    // Deselecting is allowed even for a message that would not be worth selecting now.
    if (isSelected || isWorthSelecting(message)) {
      // Set before the store is written, so that the subscription can still drop it if this write
      // ends the selection.
      anchor = { key, message };
      store.set((state) => withSelectedKeys(state, key, [messageKey], !isSelected));
    }
  }

  function clearChatSelection(): void {
    store.set({ chatSelection: null });
  }

  function setChatSelectionAnchorIdx(index: number): void {
    const key = selectedConversationKey(store.get());
    const message = store.get().conversations[key]?.[index];
    anchor = message ? { key, message } : null;
  }

  return {
    toggleChatSelection,
    toggleChatSelectionRange,
    clearChatSelection,
    addChatSelectionRange: (key: string, a: number, b: number) => setChatSelectionRangeValue(key, a, b, true),
    setChatSelectionValueAtIdx: (key: string, index: number, value: boolean) =>
      setChatSelectionRangeValue(key, index, index, value),
    setChatSelectionAnchorIdx,
    // The index is looked up at each call: after 50 older lines arrive, an anchor at 3 is found at
    // 53.
    getChatSelectionAnchorIdx: () => locateHeldMessage(store.get(), anchor)?.index ?? null,
  };
}

export type ChatSelectionFeature = ReturnType<typeof createChatSelectionFeature>;
