import type { AppState } from "../../app-state";
import type { UserProfile } from "../../directory";

/** How the status line begins when the server has refused a save. */
export const PROFILE_NOT_SAVED = "Не удалось сохранить профиль";

export function getOwnProfile({ selfId, profiles }: AppState): UserProfile | undefined {
  return selfId ? profiles[selfId] : undefined;
}

/** A record alone proves nothing: an avatar's answer also makes one, without the texts. */
export function isOwnProfileKnown(state: AppState): boolean {
  return getOwnProfile(state)?.bio !== undefined;
}
