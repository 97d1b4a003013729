import type { ShowToast } from "../../../core/appearance/toast-feature";
import { ellipsize } from "../../../core/format/ellipsize";
import { collapseWhitespace } from "../../../core/format/message-preview";
import type { AppState } from "../../../core/model/app-state";
import { type FileOffer, UNNAMED_FILE } from "../../../core/model/files";
import { getSelectedChatKey } from "../../../core/model/state/selected-chat";
import { peerDisplayName, roomAlertTitle, showSystemNotification } from "../../../realtime/notifier/alerts";
import { getLazyTabNotifier } from "../../../realtime/notifier/lazy-tab-notifier";

const TOAST_MS = 7000;
const MAX_TOAST_NAME_LENGTH = 80;

/** Tells the user of an incoming file, once across all tabs, unless its chat is muted. */
export function announceFileOffer(state: AppState, offer: FileOffer, chatKey: string, showToast: ShowToast): void {
  if (state.muted.includes(offer.room ?? offer.from)) return;
  const key = `file_offer:${chatKey}:${offer.id}`;
  const name = collapseWhitespace(offer.name);
  const sender = peerDisplayName(state, offer.from);
  const summary = name ? `Файл: ${name}` : "Файл";
  const title = offer.room ? roomAlertTitle(state, offer.room) : `Файл от ${sender}`;
  const body = offer.room ? `${sender}: ${summary}` : summary;
  showSystemNotification(state, key, title, body, `tolvira:${chatKey}`);

  if (getSelectedChatKey(state) === chatKey || !getLazyTabNotifier().shouldShowToast(key)) return;
  const shortName = ellipsize(name, MAX_TOAST_NAME_LENGTH);
  showToast(`Входящий файл: ${shortName || UNNAMED_FILE}`, { kind: "info", timeoutMs: TOAST_MS });
}

/** True in one tab only: the focused one, or the leading one while none has the focus. */
export function isAttendingTab(): boolean {
  if (document.hasFocus()) return true;
  const { leader, anyFocused } = getLazyTabNotifier().getSnapshot();
  return leader && !anyFocused;
}
