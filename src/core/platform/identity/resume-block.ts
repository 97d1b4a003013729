/** A tab whose session was taken over by another window must not take it back by itself. */
import { tabStorage } from "../storage";

const RESUME_BLOCK_KEY = "tolvira_resume_block_v1";
const LEGACY_BLOCK_KEY = "tolvira_autologin_block";

export function isSessionResumeBlocked(): boolean {
  if (tabStorage.get(LEGACY_BLOCK_KEY) !== "1") return tabStorage.get(RESUME_BLOCK_KEY) === "1";
  blockSessionResume();
  return true;
}

export function blockSessionResume(): void {
  tabStorage.remove(LEGACY_BLOCK_KEY);
  tabStorage.set(RESUME_BLOCK_KEY, "1");
}

export function clearSessionResumeBlock(): void {
  tabStorage.remove(LEGACY_BLOCK_KEY);
  tabStorage.remove(RESUME_BLOCK_KEY);
}
