import type { ChatPrefs } from "../../core/model/frames/contact-frames";

/** What each user has arranged while the server could not hear of it. */
const unsentPrefs = new Map<string, ChatPrefs>();

export function keepUnsentPrefs(userId: string, values: ChatPrefs): void {
  unsentPrefs.set(userId, { ...unsentPrefs.get(userId), ...values });
}

export function takeUnsentPrefs(userId: string): ChatPrefs {
  const values = unsentPrefs.get(userId) ?? {};
  unsentPrefs.delete(userId);
  return values;
}
