import type { ShowToast } from "../../core/appearance/toast-feature";
import type { ProfileDraft } from "../../core/model/app-actions";
import type { Send } from "../../core/model/frames/gateway-message";
import { canAskServer } from "../../core/model/state/account/online";
import { getOwnProfile, isOwnProfileKnown, PROFILE_NOT_SAVED } from "../../core/model/state/account/own-profile";
import { reportOutcome } from "../../core/report-outcome";
import type { Store } from "../../core/store";

interface ProfileActionsOptions {
  store: Store;
  send: Send;
  showToast: ShowToast;
  markUserInput: () => void;
}

/** What the controls of the profile and sessions pages do. */
export function createProfileActionsFeature({ store, send, showToast, markUserInput }: ProfileActionsOptions) {
  function onProfileDraftChange({ displayName, handle, bio, status }: ProfileDraft): void {
    markUserInput();
    store.set({
      profileDraftDisplayName: displayName,
      profileDraftHandle: handle,
      profileDraftBio: bio,
      profileDraftStatus: status,
    });
  }

  function onProfileRefresh(): void {
    send({ type: "profile_get" });
  }

  function onProfileSave(draft: ProfileDraft): void {
    const { displayName, handle, bio, status } = draft;
    // The frame replaces all four values: sent now, it would erase those that the user has not seen.
    if (!isOwnProfileKnown(store.get())) {
      onProfileRefresh();
      store.set({ status: "Профиль ещё не загружен" });
      return;
    }
    send({
      type: "profile_set",
      display_name: displayName.trim() || null,
      handle: handle.trim() || null,
      bio: bio.trim() || null,
      status: status.trim() || null,
    });
    store.set({ status: "Сохранение профиля…" });
    const known = getOwnProfile(store.get());
    reportOutcome(
      { store, showToast },
      {
        // A taken handle is refused, and after that there is nothing left to lose with the connection.
        isDone: (state) => getOwnProfile(state) !== known || state.status.startsWith(PROFILE_NOT_SAVED),
        retry: () => onProfileSave(draft),
      },
    );
  }

  function requestSessions(type: "sessions_list" | "sessions_logout_others", status: string): void {
    if (!canAskServer(store.get())) return;
    send({ type });
    store.set({ sessionDevicesStatus: status, status });
  }

  return {
    onProfileDraftChange,
    onProfileSave,
    onProfileRefresh,
    onSessionsRefresh: () => requestSessions("sessions_list", "Обновляем список активных сессий…"),
    onSessionsLogoutOthers: () => requestSessions("sessions_logout_others", "Отключаем другие устройства…"),
  };
}
