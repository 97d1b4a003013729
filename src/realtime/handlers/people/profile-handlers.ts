/*
 * Turns the server's profile frames into changes of the profile map, the own-profile drafts and
 * the stored avatars. A full profile replaces each editable field, an update touches only the
 * fields it names, and a save result does the former if it repeats any text. In each case the
 * drafts are adjusted before the profile is written, because deciding whether a draft was edited
 * needs the previously known profile.
 */
import { asLongTextOrNull, asNameOrNull } from "../../../core/bounded-text";
import type { AppState } from "../../../core/model/app-state";
import type { UserProfile } from "../../../core/model/directory";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import {
  getFieldsAsIn,
  getOwnProfile,
  PROFILE_DRAFTS,
  PROFILE_FIELDS,
} from "../../../core/model/state/account/own-profile";
import { asText, asTextOrNull } from "../../../core/readers";
import type { FrameContext, FrameHandlers } from "../frame-handlers";
import { onResult } from "../results";
import { readAvatarFields, reconcileStoredAvatar, upsertProfile, withAvatarsRedrawn } from "./profiles";

/**
 * Names and longer texts are cut to different bounds. A new entry in `PROFILE_FIELDS` needs a
 * reader here, as both field loops look it up by name.
 */
const FIELD_READERS = {
  display_name: asNameOrNull,
  handle: asNameOrNull,
  bio: asLongTextOrNull,
  status: asLongTextOrNull,
};

const SAVE_REFUSALS = {
  handle_taken: "Этот @handle уже занят",
  handle_invalid: "Некорректный @handle (только a-z, 0-9, _; длина 3-16)",
  too_long: "Слишком длинное значение",
  empty: "Поле не должно быть пустым",
  no_such_user: "Пользователь не найден",
  server_error: "Ошибка сервера",
};

export const profileHandlers = {
  // Takes the frame as the whole truth: a field it lacks is read as null and overwrites the known
  // value, unlike in `profile_updated`.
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
    // The drafts come first. After `upsertProfile` the old values would be gone, and an untouched
    // draft could no longer be told from an edited one.
    context.patch((state) => upsertProfile(withProfileDrafts(state, profile), profile));
  },

  profile_updated(frame, context) {
    const id = asText(frame.id);
    if (!id) return;
    // A revision alone counts as news of the avatar and renews `avatarCheckedAt`, even if the
    // picture itself is not followed.
    const avatarChecked = frame.avatar_rev !== undefined;
    // A missing type would be read as null, which means a withdrawn picture, and the stored image
    // would be deleted by an update that never mentioned it.
    if (avatarChecked && frame.avatar_mime !== undefined) followAvatar(id, frame, context);
    const changes = readChangedFields(id, frame);
    context.patch((state) => upsertProfile(withProfileDrafts(state, changes), changes, { avatarChecked }));
  },

  profile_set_result: onResult("Не удалось сохранить профиль", applySavedProfile, SAVE_REFUSALS),
} satisfies FrameHandlers;

function readEditableFields(id: string, frame: GatewayMessage): UserProfile {
  const profile: UserProfile = { id };
  for (const field of PROFILE_FIELDS) profile[field] = FIELD_READERS[field](frame[field]);
  return profile;
}

/**
 * Undefined means "not mentioned" and leaves the key out, so that merging keeps the old value.
 * Null is a real change and clears the field.
 */
function readChangedFields(id: string, frame: GatewayMessage): UserProfile {
  const { avatar_rev, avatar_mime } = readAvatarFields(frame);
  const changes: UserProfile = { id };
  for (const field of PROFILE_FIELDS)
    if (frame[field] !== undefined) changes[field] = FIELD_READERS[field](frame[field]);
  if (frame.avatar_rev !== undefined) changes.avatar_rev = avatar_rev;
  if (frame.avatar_mime !== undefined) changes.avatar_mime = avatar_mime;
  return changes;
}

/** Only the user's own and the contacts' avatars are kept on the device. */
function followAvatar(id: string, frame: GatewayMessage, { state, send, patch }: FrameContext): void {
  const isKept = id === state.selfId || state.friends.some((friend) => friend.id === id);
  // Asking for a newer image changes nothing on screen yet, so a redraw follows only when one was
  // removed.
  if (isKept && reconcileStoredAvatar(id, readAvatarFields(frame), send)) patch(withAvatarsRedrawn);
}

/**
 * What the user has typed since the last known profile stays. The other fields follow the server: left behind, they
 * would undo an edit made on another device with the next save.
 */
function withProfileDrafts(state: AppState, profile: UserProfile): AppState {
  if (profile.id !== state.selfId) return state;
  const next = { ...state };
  // A draft follows the server if it matches the old profile, so it was not edited, or the new
  // one, so the edit has arrived. With "Анна" known and "Аня" incoming, the draft "Анна" becomes
  // "Аня" and the draft "Анн" stays.
  for (const field of [...getFieldsAsIn(getOwnProfile(state), state), ...getFieldsAsIn(profile, state)])
    if (field in profile) next[PROFILE_DRAFTS[field]] = profile[field] ?? "";
  return next;
}

function applySavedProfile(frame: GatewayMessage, { state: { netLeader }, send, patch }: FrameContext): void {
  // A server may confirm without repeating what it has saved.
  const isRepeated = PROFILE_FIELDS.some((field) => (frame[field] ?? null) !== null);
  // Only the leading tab asks, or each open tab would send the same request for one save.
  if (!isRepeated && netLeader) send({ type: "profile_get" });
  patch((state) => {
    const next = { ...state, status: "Профиль сохранён" };
    // Without this exit, a bare confirmation would be read as a profile of nulls and would wipe
    // the known texts and the unedited drafts.
    if (!state.selfId || !isRepeated) return next;
    const profile = readEditableFields(state.selfId, frame);
    return upsertProfile(withProfileDrafts(next, profile), profile);
  });
}
