/*
 * Reads and changes the profiles and avatars of users. A change is checked completely before the
 * shared user object is touched, then accepted, and then announced to the user and their contacts
 * with a view built from the new values. Setting and clearing an avatar share one path, so both
 * raise its revision.
 */
import { asText } from "../../../src/core/readers";
import type { User } from "../data/records";
import { handleHolder, parseHandle } from "../data/users";
import { tell } from "../socket/hub";
import type { Handlers, Request } from "../socket/request";
import { profileView } from "../socket/views";

const NAME_MAX_LENGTH = 64;
const TEXT_MAX_LENGTH = 500;
const AVATAR_MAX_LENGTH = 512 * 1024;

/**
 * The user is among the recipients so that their other connections learn of the change as well.
 */
function announceProfile({ hub, user }: Request): void {
  tell(hub, new Set([user.id, ...user.contacts]), { type: "profile_updated", ...profileView(user) });
}

function changeAvatar(avatar: User["avatar"], request: Request): void {
  const { user, accept } = request;
  user.avatar = avatar;
  user.avatarRev += 1;
  accept({ avatar_rev: user.avatarRev });
  announceProfile(request);
}

export const profileHandlers = {
  profile_get(frame, { db, user, reply }) {
    const subject = db.users.get(asText(frame.id) || user.id);
    reply(subject ? { type: "profile", ...profileView(subject) } : { type: "error", message: "no_such_user" });
  },

  profile_set(frame, request) {
    const { db, user, accept, refuse } = request;
    const name = asText(frame.display_name);
    const bio = asText(frame.bio);
    const status = asText(frame.status);
    const handle = parseHandle(asText(frame.handle));
    if (name.length > NAME_MAX_LENGTH || Math.max(bio.length, status.length) > TEXT_MAX_LENGTH)
      return refuse("too_long");
    // An empty handle is allowed and removes the current one. Only text that was given but could
    // not be parsed is refused.
    if (!handle && asText(frame.handle)) return refuse("handle_invalid");
    // A user who keeps their handle must be let through, as the lookup would find that same user
    // and call it taken.
    if (handle && handle !== user.handle && handleHolder(db, handle)) return refuse("handle_taken");
    // All four fields are replaced together: one that the frame leaves out is cleared, not kept.
    Object.assign(user, { displayName: name || null, handle, bio: bio || null, status: status || null });
    accept(profileView(user));
    announceProfile(request);
  },

  avatar_get(frame, { db, reply }) {
    const id = asText(frame.id);
    const subject = db.users.get(id);
    // An unknown user gets an answer too, with revision 0. Spreading a null or undefined avatar
    // adds nothing, so the image fields are then absent.
    reply({ type: "avatar", id, rev: subject?.avatarRev ?? 0, ...subject?.avatar });
  },

  avatar_set(frame, request) {
    const avatar = { mime: asText(frame.mime), data: asText(frame.data) };
    if (!/^image\/[\w.+-]+$/.test(avatar.mime) || !avatar.data) return request.refuse("bad_args");
    // The bound counts the characters of the text as sent.
    if (avatar.data.length > AVATAR_MAX_LENGTH) return request.refuse("too_large");
    changeAvatar(avatar, request);
  },

  avatar_clear: (_, request) => changeAvatar(null, request),
} satisfies Partial<Handlers>;
