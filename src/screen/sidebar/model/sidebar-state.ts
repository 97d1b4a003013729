import type { AppState } from "../../../core/model/app-state";

/** The sidebar is drawn again when one of these fields changes, or the filter. */
export const SHOWN_FIELDS = [
  "page",
  "selected",
  "mobileSidebarTab",
  "sidebarArchiveOpen",
  "conn",
  "authed",
  "selfId",
  "friends",
  "topPeers",
  "groups",
  "boards",
  "profiles",
  "presenceTick",
  "avatarsRev",
  "conversations",
  "drafts",
  "lastRead",
  "pinned",
  "archived",
  "muted",
  "fileOffersIn",
  "pendingIn",
  "pendingOut",
  "pendingGroupInvites",
  "pendingGroupJoinRequests",
  "pendingBoardInvites",
] as const;

/** All that the sidebar may read, so that nothing it shows can grow stale. */
export type SidebarState = Pick<AppState, (typeof SHOWN_FIELDS)[number] | "sidebarQuery">;
