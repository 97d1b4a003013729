import { createDebouncer } from "../../core/async/debounce";
import type { AppState } from "../../core/model/app-state";
import type { Store } from "../../core/store";
import type { RecorderServices } from "./note-recorder";
import { createVideoNoteRecorderFeature } from "./video-note-recorder";
import { createVoiceRecorderFeature } from "./voice-recorder";

/** A recording outlasts a quick reconnect, during which the sign-in screen covers its strip. */
const SIGNED_OUT_GRACE_MS = 10_000;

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
  const signedOutTimer = createDebouncer(stop, SIGNED_OUT_GRACE_MS);
  let userId = store.get().selfId;
  let wasInReach = true;

  store.subscribe(() => {
    const state = store.get();
    const isInReach = state.selected !== null && !isInCall(state);
    const isLost = state.selfId !== userId || (wasInReach && !isInReach);
    userId = state.selfId;
    wasInReach = isInReach;
    if (state.authed) signedOutTimer.cancel();
    else signedOutTimer.scheduleOnce();
    if (isLost) stop();
  });
}

export function installRecorders(options: RecordersOptions): void {
  const recorders = [createVoiceRecorderFeature(options), createVideoNoteRecorderFeature(options)];
  for (const recorder of recorders) recorder.bind();
  stopWhenOutOfReach(options.store, () => {
    for (const recorder of recorders) recorder.stop();
  });
}
