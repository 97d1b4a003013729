/*
 * Provides the avatar feature, built on the shared store and `send`.
 */
import { createAvatarFeature } from "../../../persistence/avatars/avatar-feature";
import type { AppContext } from "../../app-context";

export function wireAvatars({ store, send, provide }: AppContext): void {
  provide("avatarFeature", createAvatarFeature({ store, send }));
}
