/*
 * Connects the places where a file can enter the composer to one send dialog, which in turn hands
 * the file to the uploads. Drop and attach listen at once; the recorders follow at idle time.
 */
import { createAttachButtonFeature } from "../../files/attach/attach-button";
import { createComposerFileDropFeature } from "../../files/attach/composer-file-drop";
import { createFileSendModalFeature } from "../../files/attach/file-send-modal";
import type { AppContext } from "../app-context";
import { loadRecordersWhenIdle } from "./recorders-loader";

/** The ways in which a file gets from the composer to the upload queue. */
export function wireAttachments({ store, layout, features, showToast }: AppContext) {
  const { input, inputWrap, attachBtn, voiceBtn, videoNoteBtn } = layout;
  const fileSendModalFeature = createFileSendModalFeature({
    store,
    getComposerText: features.composerInputStateFeature.getComposerText,
    setComposerText: features.composerInputStateFeature.setComposerText,
    sendFile: features.fileUploadsFeature.sendFile,
  });
  // Taken from the one dialog feature made above, so that every source shares its state. It is
  // called detached from its object, and so must not rely on `this`.
  const { openFileSendModal } = fileSendModalFeature;
  createComposerFileDropFeature({ store, input, inputWrap, openFileSendModal }).bind();
  createAttachButtonFeature({ store, attachBtn, openFileSendModal }).bind();
  loadRecordersWhenIdle({ store, voiceBtn, videoNoteBtn, showToast, openFileSendModal });
  return { fileSendModalFeature };
}
