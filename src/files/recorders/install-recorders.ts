import { createDebouncer } from "../../core/async/debounce";
import { isComposing } from "../../core/dom/composition";
import { stopEvent } from "../../core/dom/stop-event";
import type { AppState } from "../../core/model/app-state";
import { isMainPageWithoutModal } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";
import type { RecorderServices } from "./note-recorder";
import { createVideoNoteRecorderFeature } from "./video-note-recorder";
import { createVoiceRecorderFeature } from "./voice-recorder";

/** A recording outlasts a quick reconnect, and the way through a phone's chat list to another chat. */
const COVERED_GRACE_MS = 10_000;

export interface RecordersOptions extends RecorderServices {
  voiceBtn: HTMLElement;
  videoNoteBtn: HTMLElement;
}

/** A call that only rings costs no recording; one that the user placed or answered takes the devices. */
function isInCall({ modal }: AppState): boolean {
  return modal?.kind === "call" && (!modal.incoming || modal.phase === "active");
}

/** Camera and microphone never stay on where the user can neither see that nor turn them off. */
function stopWhenOutOfReach(store: Store, stop: () => void): void {
  const coveredTimer = createDebouncer(stop, COVERED_GRACE_MS);
  let userId = store.get().selfId;

  store.subscribe(() => {
    const state = store.get();
    const isOtherUser = state.selfId !== userId;
    userId = state.selfId;
    if (state.authed && state.selected) coveredTimer.cancel();
    else coveredTimer.scheduleOnce();
    if (isOtherUser || isInCall(state)) stop();
  });
}

/** In a dialog or on another page, the key closes that; and a field may have used it for something of its own. */
function stopOnEscape(store: Store, stop: () => boolean): void {
  document.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || event.defaultPrevented || isComposing(event)) return;
    if (isMainPageWithoutModal(store.get()) && stop()) stopEvent(event);
  });
}

export function installRecorders(options: RecordersOptions): void {
  const recorders = [createVoiceRecorderFeature(options), createVideoNoteRecorderFeature(options)];
  for (const recorder of recorders) recorder.bind();
  const stop = () => recorders.map((recorder) => recorder.stop()).includes(true);
  stopWhenOutOfReach(options.store, stop);
  stopOnEscape(options.store, stop);
}
