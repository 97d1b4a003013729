import { createDebouncer } from "../../core/async/debounce";
import type { AppState } from "../../core/model/app-state";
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

export function installRecorders(options: RecordersOptions): void {
  const recorders = [createVoiceRecorderFeature(options), createVideoNoteRecorderFeature(options)];
  for (const recorder of recorders) recorder.bind();
  stopWhenOutOfReach(options.store, () => {
    for (const recorder of recorders) recorder.stop();
  });
}
