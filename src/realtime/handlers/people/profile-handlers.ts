import type { AppState } from "../../../core/model/app-state";
import type { UserProfile } from "../../../core/model/directory";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { asText, asTextOrNull } from "../../../core/readers";
import type { FrameContext, FrameHandlers } from "../frame-handlers";
import { onResult } from "../results";
import { readAvatarFields, reconcileStoredAvatar, upsertProfile, withAvatarsRedrawn } from "./profiles";

const EDITABLE_FIELDS = ["display_name", "handle", "bio", "status"] as const;

const SAVE_REFUSALS = {
  handle_taken: "Этот @handle уже занят",
  handle_invalid: "Некорректный @handle (только a-z, 0-9, _; длина 3-16)",
  too_long: "Слишком длинное значение",
  empty: "Поле не должно быть пустым",
  no_such_user: "Пользователь не найден",
  server_error: "Ошибка сервера",
};

export const profileHandlers = {
  profile(frame, context) {
    const id = asText(frame.id);
    if (!id) return;
    const profile: UserProfile = {
      ...readEditableFields(id, frame),
      ...readAvatarFields(frame),
      client_version: asTextOrNull(frame.client_version),
      client_web_version: asTextOrNull(frame.client_web_version),
    };
    followAvatar(id, frame, context);
    context.patch((state) => {
      const next = upsertProfile(state, profile);
      return id === state.selfId && !isEditingProfile(state) ? withProfileDrafts(next, profile) : next;
    });
  },

  profile_updated(frame, context) {
    const id = asText(frame.id);
    if (!id) return;
    const avatarChecked = frame.avatar_rev !== undefined;
    if (avatarChecked && frame.avatar_mime !== undefined) followAvatar(id, frame, context);
    context.patch((state) => upsertProfile(state, readChangedFields(id, frame), { avatarChecked }));
  },

  profile_set_result: onResult("Не удалось сохранить профиль", applySavedProfile, SAVE_REFUSALS),
} satisfies FrameHandlers;

function readEditableFields(id: string, frame: GatewayMessage): UserProfile {
  const profile: UserProfile = { id };
  for (const field of EDITABLE_FIELDS) profile[field] = asTextOrNull(frame[field]);
  return profile;
}

function readChangedFields(id: string, frame: GatewayMessage): UserProfile {
  const { avatar_rev, avatar_mime } = readAvatarFields(frame);
  const changes: UserProfile = { id };
  for (const field of EDITABLE_FIELDS) if (frame[field] !== undefined) changes[field] = asTextOrNull(frame[field]);
  if (frame.avatar_rev !== undefined) changes.avatar_rev = avatar_rev;
  if (frame.avatar_mime !== undefined) changes.avatar_mime = avatar_mime;
  return changes;
}

/** Only the user's own and the contacts' avatars are kept on the device. */
function followAvatar(id: string, frame: GatewayMessage, { state, send, patch }: FrameContext): void {
  const isKept = id === state.selfId || state.friends.some((friend) => friend.id === id);
  if (isKept && reconcileStoredAvatar(id, readAvatarFields(frame), send)) patch(withAvatarsRedrawn);
}

function isEditingProfile(state: AppState): boolean {
  const drafts = [
    state.profileDraftDisplayName,
    state.profileDraftHandle,
    state.profileDraftBio,
    state.profileDraftStatus,
  ];
  return state.page === "profile" && drafts.some(Boolean);
}

function withProfileDrafts(state: AppState, profile: UserProfile): AppState {
  return {
    ...state,
    profileDraftDisplayName: profile.display_name ?? "",
    profileDraftHandle: profile.handle ?? "",
    profileDraftBio: profile.bio ?? "",
    profileDraftStatus: profile.status ?? "",
  };
}

function applySavedProfile(frame: GatewayMessage, { patch }: FrameContext): void {
  patch((state) => {
    const next = { ...state, status: "Профиль сохранён" };
    if (!state.selfId) return next;
    const profile = readEditableFields(state.selfId, frame);
    return withProfileDrafts(upsertProfile(next, profile), profile);
  });
}
