import type { AppState } from "../app-state";

/** Whether the server would act on a frame sent now. */
export function isSignedInAndConnected(state: AppState): boolean {
  return state.authed && state.conn === "connected";
}
