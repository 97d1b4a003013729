import type { AppState } from "../../../core/model/app-state";
import type { UserProfile } from "../../../core/model/directory";
import type { Send } from "../../../core/model/frames/gateway-message";
import { asPositiveInteger, asText, type UnknownRecord } from "../../../core/readers";
import { startAvatarRequest } from "../../../persistence/avatars/avatar-requests";
import {
  getAvatarRev,
  getStoredAvatar,
  removeStoredAvatar,
  setAvatarRev,
} from "../../../persistence/avatars/avatar-store";

type AvatarFields = Required<Pick<UserProfile, "avatar_rev" | "avatar_mime">>;

/** Lays what the server has just told over the users' profiles. The maps are copied once, however many users there are. */
export function upsertProfiles(state: AppState, records: UserProfile[], { avatarChecked = false } = {}): AppState {
  if (records.length === 0) return state;
  const now = Date.now();
  const profiles = { ...state.profiles };
  const profileSync = { ...state.profileSync };
  for (const record of records) {
    const { id } = record;
    const avatarCheckedAt = avatarChecked ? now : (profileSync[id]?.avatarCheckedAt ?? null);
    profiles[id] = { ...profiles[id], ...record };
    profileSync[id] = { loaded: true, source: "server", lastServerAt: now, avatarCheckedAt };
  }
  return { ...state, profiles, profileSync };
}

export function upsertProfile(state: AppState, record: UserProfile, options?: { avatarChecked: boolean }): AppState {
  return upsertProfiles(state, [record], options);
}

export function withAvatarsRedrawn(state: AppState): AppState {
  return { ...state, avatarsRev: state.avatarsRev + 1 };
}

export function readRevision(value: unknown): number {
  return asPositiveInteger(value) ?? 0;
}

export function readAvatarFields(record: UnknownRecord): AvatarFields {
  return { avatar_rev: readRevision(record.avatar_rev), avatar_mime: asText(record.avatar_mime) || null };
}

/** Brings the stored image in step with what the server announces. Answers whether an image was removed. */
export function reconcileStoredAvatar(id: string, { avatar_rev, avatar_mime }: AvatarFields, send: Send): boolean {
  const hasImage = getStoredAvatar("dm", id) !== null;
  const isSameRevision = getAvatarRev("dm", id) === avatar_rev;
  if (avatar_mime) {
    if ((!hasImage || !isSameRevision) && startAvatarRequest(id, avatar_rev)) send({ type: "avatar_get", id });
    return false;
  }
  // An image under the current revision is one that the user chose for this contact; it exists nowhere else.
  if (isSameRevision) return false;
  removeStoredAvatar("dm", id);
  setAvatarRev("dm", id, avatar_rev);
  return hasImage;
}
