/*
 * Works out which pin of the selected chat is active and lets the bar step through the pins, jump
 * to the active one or unpin it. Each action reads the store afresh and goes through the same
 * selection step, so they agree on the active pin even when the stored one is stale. Changes go
 * back into the store, while a jump is handed to the callback as an index into the loaded
 * messages.
 */
import type { AppState } from "../../core/model/app-state";
import { conversationKey } from "../../core/model/chat-target";
import { withEntry } from "../../core/records";
import type { Store } from "../../core/store";
import { findMessageIndexById } from "../../persistence/messages/message-ids";
import { withoutPinnedIds } from "../../persistence/stores/pinned-messages";

interface PinnedActionsOptions {
  store: Store;
  jumpToDrawnMessage: (index: number) => boolean;
}

/** The pins of the selected chat, and the one among them that the pinned bar shows. */
export function selectedPins({ selected, pinnedMessages, pinnedMessageActive }: AppState) {
  if (!selected) return null;
  const key = conversationKey(selected);
  const ids = pinnedMessages[key] ?? [];
  // An active id that is no longer pinned gives way to the first pin. With an empty list the
  // result is undefined, which the next line turns into null.
  const activeId = ids.find((id) => id === pinnedMessageActive[key]) ?? ids[0];
  return activeId === undefined ? null : { key, ids, activeId };
}

/** What the buttons of the pinned bar do. Each answers whether it acted. */
export function createPinnedMessagesUiActions({ store, jumpToDrawnMessage }: PinnedActionsOptions) {
  function unpinActiveForSelected(): boolean {
    const state = store.get();
    const pins = selectedPins(state);
    if (!pins) return false;
    const { pinnedMessages, pinnedMessageActive } = withoutPinnedIds(state, pins.key, new Set([pins.activeId]));
    // Both maps go into the store in one change, so the list and the active id cannot disagree in
    // between.
    store.set({ pinnedMessages, pinnedMessageActive });
    return true;
  }

  function jumpToActiveForSelected(): boolean {
    const state = store.get();
    const pins = selectedPins(state);
    // -1 stands for no pins as well as for a pin that is not loaded; the callback is not called in
    // either case.
    const index = pins ? findMessageIndexById(state.conversations[pins.key] ?? [], pins.activeId) : -1;
    return index >= 0 && jumpToDrawnMessage(index);
  }

  function activateNeighbour(step: 1 | -1): boolean {
    const state = store.get();
    const pins = selectedPins(state);
    if (!pins || pins.ids.length < 2) return false;
    const { key, ids, activeId } = pins;
    // The remainder keeps its sign and at() counts negative indexes from the end, so both
    // directions wrap: with three pins, (0 - 1) % 3 is -1, the last pin, and (2 + 1) % 3 is 0, the
    // first.
    const neighbour = ids.at((ids.indexOf(activeId) + step) % ids.length);
    store.set({ pinnedMessageActive: withEntry(state.pinnedMessageActive, key, neighbour) });
    return true;
  }

  return {
    unpinActiveForSelected,
    jumpToActiveForSelected,
    activatePrevForSelected: () => activateNeighbour(-1),
    activateNextForSelected: () => activateNeighbour(1),
  };
}

export type PinnedMessagesUiActions = ReturnType<typeof createPinnedMessagesUiActions>;
