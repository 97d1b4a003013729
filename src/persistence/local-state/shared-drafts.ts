/*
 * Merges one tab's drafts with the stored ones, using the drafts last loaded or stored as the
 * common base for telling whose change is whose.
 */
import type { ByChat } from "../../core/model/chat-target";
import { hasSameJson, mergeChanges } from "../../core/records";
import type { Store } from "../../core/store";
import { applyDraftsLocal } from "../stores/delivery-state";
import { loadDraftsForUser, saveDraftsForUser } from "../stores/drafts";

/** All tabs keep their drafts under one key; each writes only the drafts that it has changed itself. */
export function createSharedDrafts(store: Store) {
  let lastSeen: ByChat<string> = {};

  function load(userId: string): ByChat<string> {
    lastSeen = loadDraftsForUser(userId);
    return lastSeen;
  }

  function adopt(userId: string): void {
    const seen = lastSeen;
    const stored = load(userId);
    if (hasSameJson(stored, seen)) return;
    // With a base of {a: "x"}, own drafts {a: "x", b: "hi"} and stored {a: "y"}, the result is {a:
    // "y", b: "hi"}.
    store.set((state) => applyDraftsLocal(state, mergeChanges(seen, state.drafts, stored)));
  }

  function save(userId: string): void {
    adopt(userId);
    const { drafts } = store.get();
    // The base moves only after a successful write, so a failed one is tried again at the next
    // save.
    if (!hasSameJson(drafts, lastSeen) && saveDraftsForUser(userId, drafts)) lastSeen = drafts;
  }

  return { load, adopt, save };
}

export type SharedDrafts = ReturnType<typeof createSharedDrafts>;
