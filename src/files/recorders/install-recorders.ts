import type { RecorderServices } from "./note-recorder";
import { createVideoNoteRecorderFeature } from "./video-note-recorder";
import { createVoiceRecorderFeature } from "./voice-recorder";

export interface RecordersOptions extends RecorderServices {
  voiceBtn: HTMLElement;
  videoNoteBtn: HTMLElement;
}

export function installRecorders(options: RecordersOptions): void {
  const { store } = options;
  const recorders = [createVoiceRecorderFeature(options), createVideoNoteRecorderFeature(options)];
  for (const recorder of recorders) recorder.bind();

  // The sign-in screen hides the composer, and with it every way of turning the devices off.
  let userId = store.get().selfId;
  store.subscribe(() => {
    const { selfId } = store.get();
    if (selfId === userId) return;
    userId = selfId;
    for (const recorder of recorders) recorder.stop();
  });
}
