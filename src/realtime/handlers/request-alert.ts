import type { AppState } from "../../core/model/app-state";
import { isSelectedDm } from "../../core/model/state/selected-chat";
import { isPageHidden } from "../../core/platform/tab-probes";
import type { AlertKind } from "../notifier/alert-beep";
import { peerDisplayName, playAlertSound, showSystemNotification } from "../notifier/alerts";

interface RequestAlert {
  /** Names the request; a newer notification about it replaces the older. */
  topic: string;
  /** Names this event for all tabs, where the topic alone is not enough. */
  key?: string;
  title: string;
  from: string;
  note?: string;
  sound: AlertKind;
}

/** Tells the user of a request or an invitation. */
export function alertOfRequest(state: AppState, { topic, key = topic, title, from, note, sound }: RequestAlert): void {
  const name = peerDisplayName(state, from);
  showSystemNotification(state, key, title, note ? `${name}: ${note}` : `От: ${name}`, `tolvira:${topic}`);
  playAlertSound(state, sound, key, isPageHidden() || !isSelectedDm(state, from));
}
