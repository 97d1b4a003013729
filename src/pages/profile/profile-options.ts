/*
 * Gathers the callbacks through which the profile page and its cards report what the user does.
 * The picked ones keep the signatures they have in the app's actions, while drafts, saving,
 * refreshing, sessions and the avatar are declared here.
 */
import type { AppActions, ProfileDraft } from "../../core/model/app-actions";

export interface ProfilePageOptions
  extends Pick<
    AppActions,
    | "onSkinChange"
    | "onThemeChange"
    | "onPushEnable"
    | "onPushDisable"
    | "onNotifyInAppEnable"
    | "onNotifyInAppDisable"
    | "onNotifySoundEnable"
    | "onNotifySoundDisable"
    | "onForcePwaUpdate"
  > {
  onDraftChange: (draft: ProfileDraft) => void;
  onSave: (draft: ProfileDraft) => void;
  onRefresh: () => void;
  onOpenSessionsPage: () => void;
  onAvatarSelect: (file: File | null) => void;
  onAvatarClear: () => void;
}
