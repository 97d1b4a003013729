import type { AppState } from "../../app-state";
import type { UserProfile } from "../../directory";

export function getOwnProfile({ selfId, profiles }: AppState): UserProfile | undefined {
  return selfId ? profiles[selfId] : undefined;
}

/** A record alone proves nothing: an avatar's answer also makes one, without the texts. */
export function isOwnProfileKnown(state: AppState): boolean {
  return getOwnProfile(state)?.bio !== undefined;
}
