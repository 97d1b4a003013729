import type { AppState } from "../model/app-state";
import type { ChatTarget } from "../model/chat-target";
import type { FriendEntry } from "../model/directory";
import { findFriend } from "../model/state/account/contacts";
import { findRoom } from "../model/state/account/rooms";
import { memoizeLast } from "../same-inputs";

type OptionalText = string | null | undefined;

export const NO_LABEL = "—";
export const SELF_LABEL = "Я";

export function formatHandle(handle: OptionalText): string {
  const text = handle?.trim() ?? "";
  return !text || text.startsWith("@") ? text : `@${text}`;
}

/** The name, else the @handle, else the fallback. */
export function formatDisplayLabel(displayName: OptionalText, handle: OptionalText, fallback: string): string {
  return displayName?.trim() || formatHandle(handle) || fallback || NO_LABEL;
}

/**
 * A map by id spares each message a search through the friends. A friend with neither name nor
 * handle is labelled by the id.
 */
const friendLabels = memoizeLast(
  (friends: readonly FriendEntry[]) =>
    new Map(friends.map(({ id, display_name, handle }) => [id, formatDisplayLabel(display_name, handle, id)])),
);

/** How the chat signs a message. The profile is fresher than the roster, so it is asked first. */
export function getSenderLabel(state: Pick<AppState, "profiles" | "friends">, userId: string): string {
  if (!userId) return NO_LABEL;
  const profile = state.profiles[userId];
  if (profile) return formatDisplayLabel(profile.display_name, profile.handle, userId);
  return friendLabels(state.friends).get(userId) ?? userId;
}

export function getUserHandleLabel(state: Pick<AppState, "profiles">, userId: string): string {
  return formatHandle(state.profiles[userId]?.handle);
}

/**
 * The friend entry outranks the profile here, separately for name and handle. A friend entry that
 * holds only a handle therefore still shows the profile's name, because any name beats a handle.
 */
function formatContactLabel(state: AppState, userId: string, fallback: string): string {
  const friend = findFriend(state, userId);
  const profile = state.profiles[userId];
  const name = friend?.display_name?.trim() || profile?.display_name;
  return formatDisplayLabel(name, friend?.handle?.trim() || profile?.handle, fallback);
}

/** How shared texts and calls name a user: unlike `getSenderLabel`, it calls the signed-in user "Я". */
export function formatSenderLabel(state: AppState, userId: string): string {
  if (!userId) return "";
  return userId === state.selfId ? SELF_LABEL : formatContactLabel(state, userId, userId);
}

export function formatTargetLabel(state: AppState, { kind, id }: ChatTarget): string {
  if (!id) return "";
  if (kind === "dm") return formatContactLabel(state, id, `ID: ${id}`);
  // A blank name counts as none: "Team" gives "Team (#grp-1)", while "  " gives "#grp-1".
  const name = findRoom(state, kind, id)?.name?.trim();
  return name ? `${name} (#${id})` : `#${id}`;
}
