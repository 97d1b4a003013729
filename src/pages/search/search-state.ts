import type { AppState } from "../../core/model/app-state";

/** The results are drawn again when one of these fields changes. */
export const DRAWN_FIELDS = [
  "searchQuery",
  "searchResults",
  "conversations",
  "friends",
  "profiles",
  "groups",
  "boards",
  "pendingIn",
  "pendingOut",
  "pinned",
  "selfId",
  "avatarsRev",
] as const;

/** All that the results may read, so that nothing they show can grow stale. */
export type SearchState = Pick<AppState, (typeof DRAWN_FIELDS)[number]>;
