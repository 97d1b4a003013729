import type { AppState } from "../../app-state";
import type { UserProfile } from "../../directory";

export function getOwnProfile({ selfId, profiles }: AppState): UserProfile | undefined {
  return selfId ? profiles[selfId] : undefined;
}

/** A record alone proves nothing: an avatar's answer also makes one, without the texts. */
export function isOwnProfileKnown(state: AppState): boolean {
  return getOwnProfile(state)?.bio !== undefined;
}

/** Where the state keeps what the user has typed into the fields of the own profile. */
export const PROFILE_DRAFTS = {
  display_name: "profileDraftDisplayName",
  handle: "profileDraftHandle",
  bio: "profileDraftBio",
  status: "profileDraftStatus",
} as const;

export type ProfileField = keyof typeof PROFILE_DRAFTS;

export const PROFILE_FIELDS = Object.keys(PROFILE_DRAFTS) as ProfileField[];

/** The server saves texts trimmed, and a handle in small letters with an "@". */
function savedForm(field: ProfileField, text: string): string {
  return field === "handle" ? text.trim().toLowerCase().replace(/^@/, "") : text.trim();
}

/** The fields whose typed text is no more than what this record says. */
export function getFieldsAsIn(profile: UserProfile | undefined, state: AppState): ProfileField[] {
  return PROFILE_FIELDS.filter(
    (field) => savedForm(field, state[PROFILE_DRAFTS[field]]) === savedForm(field, profile?.[field] ?? ""),
  );
}
