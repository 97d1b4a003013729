import type { ShowToast } from "../../../core/appearance/toast-feature";
import { ellipsize } from "../../../core/format/ellipsize";
import { collapseWhitespace } from "../../../core/format/message-preview";
import { type FileOffer, UNNAMED_FILE } from "../../../core/model/files";
import { getSelectedChatKey } from "../../../core/model/state/selected-chat";
import type { Store } from "../../../core/store";
import { peerDisplayName, roomAlertTitle, showSystemNotification } from "../../../realtime/notifier/alerts";
import { getLazyTabNotifier } from "../../../realtime/notifier/lazy-tab-notifier";

const TOAST_MS = 7000;
const MAX_TOAST_NAME_LENGTH = 80;

/** Tells the user of an incoming file, once across all tabs, unless its chat is muted. */
export function announceFileOffer(store: Store, offer: FileOffer, chatKey: string, showToast: ShowToast): void {
  const state = store.get();
  if (state.muted.includes(offer.room ?? offer.from)) return;
  const key = `file_offer:${chatKey}:${offer.id}`;
  const name = collapseWhitespace(offer.name);
  const sender = peerDisplayName(state, offer.from);
  const summary = name ? `Файл: ${name}` : "Файл";
  const title = offer.room ? roomAlertTitle(state, offer.room) : `Файл от ${sender}`;
  const body = offer.room ? `${sender}: ${summary}` : summary;
  showSystemNotification(state, key, title, body, `tolvira:${chatKey}`);

  if (getSelectedChatKey(state) === chatKey || !getLazyTabNotifier().shouldShowToast(key)) return;
  const text = `Входящий файл: ${ellipsize(name, MAX_TOAST_NAME_LENGTH) || UNNAMED_FILE}`;
  // The button of another notice must not go before its time. The header shows the status after that notice.
  if (state.toast?.actions.length) store.set({ status: text });
  else showToast(text, { kind: "info", timeoutMs: TOAST_MS });
}

/** True in one tab only: the focused one, or the leading one while none has the focus. */
export function isAttendingTab(): boolean {
  if (document.hasFocus()) return true;
  const { leader, anyFocused } = getLazyTabNotifier().getSnapshot();
  return leader && !anyFocused;
}
