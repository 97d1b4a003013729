import { asText } from "../../readers";
import { deviceStorage } from "../storage";
import { dropSessionToken } from "./session-token";

const USER_ID_KEY = "tolvira_user_id";

/** The last user who signed in here; kept after logout so that the sign-in screen can offer it. */
export function loadRememberedUserId(): string | null {
  return asText(deviceStorage.get(USER_ID_KEY)) || null;
}

export function saveRememberedUserId(id: string): void {
  if (id.trim()) deviceStorage.set(USER_ID_KEY, id.trim());
}

function removeRememberedUserId(): void {
  deviceStorage.remove(USER_ID_KEY);
}

export function forgetUserAndSession(): void {
  removeRememberedUserId();
  dropSessionToken();
}
