import type { AppState } from "../../core/model/app-state";
import { conversationKey } from "../../core/model/chat-target";
import { isSessionOver } from "../../core/model/state/account/online";
import { selectedConversationKey } from "../../core/model/state/selected-chat";
import type { RecorderServices, Take } from "./note-recorder";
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

/** A running recording may leave its chat. A camera that is only ready would stay on unseen, or film for another one. */
function isLeftBehind(take: Take | null, state: AppState): boolean {
  return take !== null && !take.recording && conversationKey(take.target) !== selectedConversationKey(state);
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
    for (const { current, stop, interrupt } of recorders) {
      if (isOtherUser) stop();
      else if (isInCall(state) || isSessionOver(state) || isLeftBehind(current(), state)) interrupt();
    }
  });
}
