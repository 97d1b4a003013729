/*
 * Creates the file send modal and hands its opener to two entry points, dropping a file on the
 * composer and the attach button. Both lead to the same modal, which has `sendFile` to pass a file
 * on to the uploads.
 */
import { createAttachButtonFeature } from "../../files/attach/attach-button";
import { createComposerFileDropFeature } from "../../files/attach/composer-file-drop";
import { createFileSendModalFeature } from "../../files/attach/file-send-modal";
import type { AppContext } from "../app-context";

/** The ways in which a file gets from the composer to the upload queue. */
export function wireAttachments({ store, layout, features, provide }: AppContext): void {
  const { input, inputWrap, attachBtn } = layout;
  const { openFileSendModal } = provide(
    "fileSendModalFeature",
    createFileSendModalFeature({
      store,
      getComposerText: features.composerInput.getComposerText,
      setComposerText: features.composerInput.setComposerText,
      scheduleSaveDrafts: features.savers.scheduleSaveDrafts,
      sendFile: features.fileUploadsFeature.sendFile,
    }),
  );
  // These two are bound but not provided: other features that want to send a file go through
  // `fileSendModalFeature`.
  createComposerFileDropFeature({ store, input, inputWrap, openFileSendModal }).bind();
  createAttachButtonFeature({ store, attachBtn, openFileSendModal }).bind();
}
