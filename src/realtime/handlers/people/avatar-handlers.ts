/*
 * Keeps pictures, their revisions and the profiles in step with the server's answers about
 * avatars. A fetched picture is stored or its old copy removed, and then the revision and the
 * profile follow. For the user's own picture, the chosen image waits as an upload until the server
 * confirms or refuses it. Each path ends in a patch that redraws the avatars, after the stored
 * picture and revision have been changed.
 */
import type { AppState } from "../../../core/model/app-state";
import type { UserProfile } from "../../../core/model/directory";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { asFlag, asText } from "../../../core/readers";
import { endAvatarRequest } from "../../../persistence/avatars/avatar-requests";
import {
  endUpload,
  isStorableAvatarData,
  removeStoredAvatar,
  setAvatarRev,
  storeAvatar,
  storeFetchedAvatar,
} from "../../../persistence/avatars/avatar-store";
import type { FrameContext, FrameHandlers } from "../frame-handlers";
import { describeReason, onResult } from "../results";
import { readRevision, upsertProfile, withAvatarsRedrawn } from "./profiles";

export const avatarHandlers = {
  avatar(frame, { patch }) {
    const id = asText(frame.id);
    if (!id) return;
    const mime = asText(frame.mime);
    const revision = readRevision(frame.rev);
    endAvatarRequest(id, revision);
    // The user has chosen another picture since, on another device.
    endUpload(id);
    // If the assembled data URL is not accepted, the old picture is removed, yet the revision and
    // the profile are still updated.
    const image = `data:${mime};base64,${asText(frame.data)}`;
    if (isStorableAvatarData(image)) storeFetchedAvatar(id, image);
    else removeStoredAvatar("dm", id);
    setAvatarRev("dm", id, revision);
    // An empty type becomes null, which `takeBackUpload` later reads as having no picture to
    // fetch.
    patch((state) => withChangedAvatar(state, { id, avatar_rev: revision, avatar_mime: mime || null }));
  },

  avatar_set_result(frame, context) {
    if (asFlag(frame.ok)) confirmUpload(frame, context);
    else takeBackUpload(frame, context);
  },

  avatar_clear_result: onResult("Не удалось удалить аватар", (frame, context) => {
    if (context.state.selfId) removeStoredAvatar("dm", context.state.selfId);
    confirmOwnAvatar(frame, context, "Аватар удалён", { avatar_mime: null });
  }),
} satisfies FrameHandlers;

function withChangedAvatar(state: AppState, profile: UserProfile): AppState {
  return withAvatarsRedrawn(upsertProfile(state, profile, { avatarChecked: true }));
}

function confirmOwnAvatar(
  frame: GatewayMessage,
  { state: { selfId }, patch }: FrameContext,
  status: string,
  fields?: Pick<UserProfile, "avatar_mime">,
): void {
  if (!selfId) return;
  const revision = readRevision(frame.avatar_rev);
  setAvatarRev("dm", selfId, revision);
  // A confirmed upload passes no `fields`, so the patch says nothing about the type; a cleared
  // avatar passes null for it.
  patch((state) => ({ ...withChangedAvatar(state, { id: selfId, avatar_rev: revision, ...fields }), status }));
}

/** All tabs hear the answer, and only the one where the picture was chosen has it. */
function confirmUpload(frame: GatewayMessage, context: FrameContext): void {
  const { selfId } = context.state;
  if (!selfId) return;
  // Ends the upload and hands over its picture in one call, so the result must be kept. A tab that
  // gets nothing here asks the server for the picture.
  const image = endUpload(selfId);
  if (image) storeAvatar("dm", selfId, image);
  else context.send({ type: "avatar_get", id: selfId });
  confirmOwnAvatar(frame, context, "Аватар обновлён");
}

function takeBackUpload(frame: GatewayMessage, { state: { selfId, profiles }, send, patch }: FrameContext): void {
  const status = `Не удалось обновить аватар: ${describeReason(frame)}`;
  if (selfId) {
    endUpload(selfId);
    // Of two pictures chosen one after the other, the refused one may have been stored when the first was confirmed.
    const profile = profiles[selfId];
    // Both the revision and the type are required, since a user without a picture has nothing to
    // fetch back.
    if (profile?.avatar_rev && profile.avatar_mime) send({ type: "avatar_get", id: selfId });
  }
  // With nobody signed in, only the status changes.
  patch((state) => ({ ...(selfId ? withAvatarsRedrawn(state) : state), status }));
}
