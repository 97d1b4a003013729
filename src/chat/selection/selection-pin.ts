/*
 * Toggles the pins of the selected messages and ends the selection in the same store update. The
 * pin list and the active pin are both derived from one state snapshot, so they agree with each
 * other.
 */
import { withEntry } from "../../core/records";
import type { Store } from "../../core/store";
import { isMessagePinned, togglePinnedMessage } from "../../persistence/stores/pinned-messages";
import { resolveChatSelection } from "./selectable";

export function createChatSelectionPinFeature({ store }: { store: Store }) {
  /** Pins those that are not pinned yet; when all of them are, unpins them. */
  function handleChatSelectionPin(): void {
    const state = store.get();
    const selection = resolveChatSelection(state);
    if (!selection) return;
    const { key, ids } = selection;
    const unpinned = ids.filter((id) => !isMessagePinned(state.pinnedMessages, key, id));
    const toggled = unpinned.length > 0 ? unpinned : ids;
    const pinnedMessages = toggled.reduce((pinned, id) => togglePinnedMessage(pinned, key, id), state.pinnedMessages);
    const pins = pinnedMessages[key] ?? [];
    // The active pin stays while it is still pinned; otherwise the first remaining one takes over,
    // or undefined when none is left.
    const active = pins.find((id) => id === state.pinnedMessageActive[key]) ?? pins[0];
    const pinnedMessageActive = withEntry(state.pinnedMessageActive, key, active);
    store.set({ pinnedMessages, pinnedMessageActive, chatSelection: null });
  }

  return { handleChatSelectionPin };
}
