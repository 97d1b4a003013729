/*
 * Keeps the profile form's draft in the store, and sends the requests of the profile and sessions
 * pages. A save depends on the own profile being known: until then it turns into a refresh. Status
 * texts only announce that work has begun.
 */
import type { ProfileDraft } from "../../core/model/app-actions";
import type { Send } from "../../core/model/frames/gateway-message";
import { canAskServer } from "../../core/model/state/account/online";
import { isOwnProfileKnown } from "../../core/model/state/account/own-profile";
import type { Store } from "../../core/store";

interface ProfileActionsOptions {
  store: Store;
  send: Send;
  markUserInput: () => void;
}

/** What the controls of the profile and sessions pages do. */
export function createProfileActionsFeature({ store, send, markUserInput }: ProfileActionsOptions) {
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

  function onProfileSave({ displayName, handle, bio, status }: ProfileDraft): void {
    // The frame replaces all four values: sent now, it would erase those that the user has not seen.
    if (!isOwnProfileKnown(store.get())) {
      // Asking for the profile here lets a later save pass the check once the answer has come.
      onProfileRefresh();
      store.set({ status: "Профиль ещё не загружен" });
      return;
    }
    // Values are trimmed and blank ones become null, so a bio of " \n" is sent as null.
    send({
      type: "profile_set",
      display_name: displayName.trim() || null,
      handle: handle.trim() || null,
      bio: bio.trim() || null,
      status: status.trim() || null,
    });
    store.set({ status: "Сохранение профиля…" });
  }

  function requestSessions(type: "sessions_list" | "sessions_logout_others", status: string): void {
    // Without this check the page would announce a request that was never made.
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
