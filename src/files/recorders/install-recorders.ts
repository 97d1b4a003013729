import type { AppState } from "../../core/model/app-state";
import { isSessionOver } from "../../core/model/state/account/online";
import type { RecorderServices } from "./note-recorder";
import { createVideoNoteRecorderFeature } from "./video-note-recorder";
import { createVoiceRecorderFeature } from "./voice-recorder";

export interface RecordersOptions extends RecorderServices {
  voiceBtn: HTMLElement;
  videoNoteBtn: HTMLElement;
}

/** A call that only rings costs no recording; one that the user placed or answered takes the devices. */
function isInCall({ modal }: AppState): boolean {
  return modal?.kind === "call" && (!modal.incoming || modal.phase === "active");
}

export function installRecorders(options: RecordersOptions): void {
  const { store } = options;
  const recorders = [createVoiceRecorderFeature(options), createVideoNoteRecorderFeature(options)];
  for (const recorder of recorders) recorder.bind();

  let userId = store.get().selfId;
  store.subscribe(() => {
    const state = store.get();
    const isOtherUser = state.selfId !== userId;
    userId = state.selfId;
    for (const { stop, interrupt } of recorders) {
      if (isOtherUser) stop();
      else if (isInCall(state) || isSessionOver(state)) interrupt();
    }
  });
}
