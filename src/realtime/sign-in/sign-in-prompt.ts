import { SIGN_IN_FIRST, withAuthModal } from "../../core/model/state/dialogs";
import { isSessionResumeBlocked } from "../../core/platform/identity/resume-block";
import { getSessionToken } from "../../core/platform/identity/session-token";
import type { Store } from "../../core/store";
import { signInModeFor } from "./signed-out-state";

export const SIGN_IN_UNDER_WAY = "Авторизация… подождите";
const ACTIVE_ELSEWHERE = "Сессия активна в другом окне. Чтобы продолжить здесь — войдите снова.";

/** For a signed-out user who tries to send. While a held session is being resumed, there is only waiting to do. */
export function promptSignIn(store: Store, tellToWait = () => store.set({ status: SIGN_IN_UNDER_WAY })): void {
  if (!getSessionToken()) {
    store.set((state) => withAuthModal(state, { message: SIGN_IN_FIRST }));
  } else if (isSessionResumeBlocked()) {
    store.set((state) =>
      withAuthModal(state, { mode: signInModeFor(state.authRememberedId), message: ACTIVE_ELSEWHERE }),
    );
  } else {
    tellToWait();
  }
}
