/*
 * Builds the two groups of buttons around a meeting: the call controls and the link buttons. Each
 * button is made once, and its click handler reads a variable that later updates overwrite, so it
 * acts on the latest call or address. The call's state decides which controls are visible, while
 * an attached meeting decides whether the microphone and camera can be used and how they look.
 */
import { createDebouncer } from "../../../core/async/debounce";
import { buildElement } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { setAttribute, setDisabled, setHidden } from "../../../core/dom/reconcile";
import type { CallModalState } from "../../../core/model/dialogs/modal-state";
import { copyText } from "../../../core/platform/clipboard";
import { asFlag } from "../../../core/readers";
import type { Meeting, MeetingCommand } from "../meeting/meeting-api";

const COPY_LABEL = "Скопировать ссылку";
const COPY_FEEDBACK_MS = 2000;

function iconButton(classes: string, label: string, icon: string, onClick: () => void): HTMLButtonElement {
  // The button has no text, so the label goes into both the tooltip and the accessible name.
  return buildButton(`${classes} btn-icon`, "", onClick, { title: label, "aria-label": label, "data-icon": icon });
}

/** Null while the meeting has not said. */
function markMuted(button: HTMLButtonElement, muted: boolean | null): void {
  // Null clears both classes, so a button of unknown state looks neither on nor off.
  button.classList.toggle("call-ctl-off", muted === true);
  button.classList.toggle("call-ctl-on", muted === false);
  setAttribute(button, "aria-pressed", muted === null ? null : String(!muted));
}

interface CallControlsOptions {
  run: (command: MeetingCommand) => void;
  onHangup: () => void;
  onAccept: (callId: string) => void;
  onDecline: (callId: string) => void;
}

/** The row of round buttons under the meeting. */
export function createCallControls({ run, onHangup, onAccept, onDecline }: CallControlsOptions) {
  // Read when accept or decline is clicked, not when the buttons are built.
  let callId = "";
  const microphone = iconButton("call-ctl call-ctl-action", "Микрофон", "mic", () => run("toggleAudio"));
  const camera = iconButton("call-ctl call-ctl-action", "Камера", "cam", () => run("toggleVideo"));
  const end = iconButton("call-ctl call-ctl-end", "Завершить", "hangup", () => {
    // The command goes first: onHangup may lead to leaving the meeting, and then there is nothing
    // left to command.
    run("hangup");
    onHangup();
  });
  const accept = iconButton("call-ctl call-ctl-accept", "Принять", "accept", () => onAccept(callId));
  const decline = iconButton("call-ctl call-ctl-decline", "Отклонить", "hangup", () => onDecline(callId));

  // Forgets the muted state as well, since what one meeting said does not hold for the next.
  function resetDeviceButtons(usable: boolean): void {
    for (const button of [microphone, camera]) {
      setDisabled(button, !usable);
      markMuted(button, null);
    }
  }

  // A ringing incoming call shows accept and decline; every other state shows the microphone,
  // camera and end buttons.
  function syncCallControls(call: CallModalState): void {
    callId = call.callId;
    const toAnswer = call.incoming === true && call.phase === "ringing";
    for (const button of [microphone, camera, end]) setHidden(button, toAnswer);
    for (const button of [accept, decline]) {
      setHidden(button, !toAnswer);
      // Without an id there is no call to name in the answer.
      setDisabled(button, !callId);
    }
    // Until the call is active, the same button cancels it instead of ending it.
    const endLabel = call.phase === "active" ? "Завершить" : "Отменить";
    for (const name of ["title", "aria-label"]) setAttribute(end, name, endLabel);
  }

  /** Only the API can work the microphone and the camera. Answers the function that lets go of the meeting. */
  function attach(meeting: Meeting): () => void {
    resetDeviceButtons(true);
    const stopListening = meeting.listen({
      audioMuteStatusChanged: ({ muted }) => markMuted(microphone, asFlag(muted)),
      videoMuteStatusChanged: ({ muted }) => markMuted(camera, asFlag(muted)),
      // The meeting closes by itself here, so it gets no hangup command; the rest goes the same
      // way as for the button.
      readyToClose: () => onHangup(),
    });
    return () => {
      // Listening stops first, so that a late event cannot mark a button that has just been reset.
      stopListening();
      resetDeviceButtons(false);
    };
  }

  // No meeting is attached at the start, so the microphone and camera begin disabled.
  resetDeviceButtons(false);
  const root = buildElement("div", { class: "call-controls" }, [microphone, camera, end, accept, decline]);
  return { root, syncCallControls, attach };
}

/** The top bar's buttons, which take the meeting's address elsewhere. */
export function createLinkButtons(onOpenExternal: (url: string) => void) {
  let url = "";
  const open = iconButton("btn call-top-btn", "Открыть отдельно", "open", () => onOpenExternal(url));
  const copy = iconButton("btn call-top-btn", COPY_LABEL, "copy", async () => {
    const copied = await copyText(url);
    drawCopy(copied ? "Скопировано" : "Не удалось", copied);
    // Puts the usual label back after two seconds, whether the copy worked or not.
    feedback.schedule();
  });
  const feedback = createDebouncer(() => drawCopy(COPY_LABEL, false), COPY_FEEDBACK_MS);

  // Changes the accessible name and the class; the tooltip keeps its first text.
  function drawCopy(label: string, copied: boolean): void {
    copy.setAttribute("aria-label", label);
    copy.classList.toggle("call-top-btn-done", copied);
  }

  // Null and an empty address both disable the two buttons, so neither can be clicked without a
  // link.
  function setUrl(meetingUrl: string | null): void {
    url = meetingUrl ?? "";
    for (const button of [open, copy]) setDisabled(button, !url);
  }

  return { root: buildElement("div", { class: "call-top-actions" }, [open, copy]), setUrl };
}
