/*
 * Turns successive clicks on one button into a video note, with the recorder's current take as the
 * only record of how far things have come. Without a take, a click resolves the chat, checks
 * permissions, opens the camera and shows the preview. With a stream it starts recording from that
 * same stream, and with a recording it finishes the note. Retries offered in the failure toasts
 * come back in through the preview step and keep the chat of the failed take.
 */
import { stopEvent } from "../../core/dom/stop-event";
import { CHOOSE_CHAT, SIGN_IN_UNDER_WAY } from "../../core/guards";
import type { ChatTarget } from "../../core/model/chat-target";
import { requestDesktopMediaPermissions } from "../../core/platform/capture/media-permissions";
import { deniedAdvice, lostTracksAdvice, pictureAdvice, systemRefusalAdvice } from "./camera-advice";
import { VIDEO_NOTE } from "./note-formats";
import {
  type CapturePlan,
  createNoteRecorder,
  type RecorderServices,
  renderRecordingState,
  type Take,
} from "./note-recorder";
import { createRecorderPanel } from "./panel/recorder-panel";
import type { PreviewIssue } from "./panel/self-preview";
import { createPermissionDisplay } from "./permission-display";
import { resolveRecordingTarget } from "./recording-target";

const RECORDING_HINT = "Идёт запись. Нажмите ✓ для отправки или × для отмены.";

const PLAN: CapturePlan = {
  kind: "video_note",
  devices: "camera_microphone",
  constraints: squareFrontCamera(720),
  fallbackConstraints: squareFrontCamera(480),
  retryCooldownMs: 420,
};

/**
 * PLAN calls this while the module loads, which works because function declarations are hoisted; a
 * const arrow here would throw. The sizes are "ideal", so a camera that cannot give 720 by 720
 * offers its nearest mode and does not reject the request.
 */
function squareFrontCamera(sidePx: number): MediaStreamConstraints {
  return { audio: true, video: { facingMode: "user", width: { ideal: sidePx }, height: { ideal: sidePx } } };
}

/**
 * An ended track stays in the stream's list, so finding one of the right kind is not enough.
 */
function hasLiveTrack(stream: MediaStream, kind: "audio" | "video"): boolean {
  return stream.getTracks().some((track) => track.kind === kind && track.readyState === "live");
}

/** Three clicks make a video note: the camera turns on, the recording starts, the note is sent. */
export function createVideoNoteRecorderFeature(options: RecorderServices & { videoNoteBtn: HTMLElement }) {
  const { videoNoteBtn, ...services } = options;
  const { store, showToast } = services;
  const permissions = createPermissionDisplay({
    button: videoNoteBtn,
    kinds: ["camera", "microphone"],
    labelSuffix: (suffix) => `.${suffix}`,
  });
  const panel = createRecorderPanel({
    anchorButton: videoNoteBtn,
    onStop: advance,
    // The arrow puts off reading `recorder`, which is declared below because it needs the panel
    // first. Passing recorder.cancel directly would throw here.
    onCancel: () => recorder.cancel(),
    onPreviewIssue: reportPictureProblem,
  });
  const recorder = createNoteRecorder({
    ...services,
    format: VIDEO_NOTE,
    plan: PLAN,
    panel,
    renderButton,
    refreshPermissions: permissions.refresh,
    retry: prepareVideoNotePreview,
  });

  function renderButton(take: Take | null): void {
    renderRecordingState(videoNoteBtn, take, take !== null);
    // Without a take the optional chain gives undefined, not null, so an idle button does not look
    // as if it were preparing.
    videoNoteBtn.classList.toggle("is-preparing", take?.stream === null);
    videoNoteBtn.classList.toggle("is-previewing", Boolean(take?.stream && !take.recording));
  }

  function resolveVideoNoteTarget(): ChatTarget | null {
    return resolveRecordingTarget(store, showToast, { signingIn: SIGN_IN_UNDER_WAY, noChat: CHOOSE_CHAT });
  }

  function reportPictureProblem(issue: PreviewIssue): void {
    // A problem reported after the take is over is dropped, as there is nothing left to retry.
    const take = recorder.current();
    if (take) showToast(...pictureAdvice(issue, () => recorder.releaseAndRetry(take.target)));
  }

  /** False when the take is over, because access was refused or the user gave up. */
  async function checkPermissions(take: Take): Promise<boolean> {
    const retry = () => prepareVideoNotePreview(take.target);
    const desktop = await requestDesktopMediaPermissions(["camera", "microphone"]);
    if (desktop && !desktop.ok) {
      permissions.show(desktop);
      recorder.fail(take, ...systemRefusalAdvice(desktop, retry));
      return false;
    }
    if (desktop?.requested) showToast("Доступ к камере и микрофону подтверждён", { kind: "success", timeoutMs: 2400 });

    const { camera, microphone } = await permissions.refresh(desktop ?? {});
    // The microphone is looked at first, so when both are denied the user gets one piece of
    // advice, not two.
    if (microphone === "denied") recorder.fail(take, ...deniedAdvice("microphone", retry));
    else if (camera === "denied") recorder.fail(take, ...deniedAdvice("camera", retry));
    // Compared by identity, so a take that was cancelled during the awaits above, or replaced by a
    // newer one, also ends here and does not go on to open the camera.
    if (recorder.current() !== take) return false;
    // Access that is neither granted nor denied does not stop the take: the toast prepares the
    // user for the question, and the caller goes on to open the stream.
    if (camera !== "granted" || microphone !== "granted") {
      showToast("Подтвердите доступ к камере и микрофону", { timeoutMs: 5000 });
    }
    return true;
  }

  function showPreview(previewStream: MediaStream): void {
    panel.show({ kind: "video", mode: "preview", previewStream, elapsedMs: 0 });
  }

  async function turnCameraOn(target: ChatTarget): Promise<void> {
    const take = recorder.begin(target);
    // Each step runs only if the one before it succeeded: no take means no permission check, and a
    // failed check means the camera is not opened.
    const stream = take && (await checkPermissions(take)) && (await recorder.openStream(take));
    if (!stream) return;
    showPreview(stream);
    showToast("Камера готова", { kind: "success", timeoutMs: 2200 });
  }

  function prepareVideoNotePreview(target: ChatTarget): void {
    const take = recorder.current();
    // While a note is being recorded, the arbiter refuses the new one and says why.
    if (!take || take.recording) void turnCameraOn(target);
    else if (take.stream) showPreview(take.stream);
    else showToast("Камера уже включается…", { timeoutMs: 2500 });
  }

  function startVideoNoteRecording(take: Take, previewStream: MediaStream): void {
    // The preview may have stood for a while before this click, and a device can drop out
    // meanwhile. Both tracks must still be live, or the take fails with a retry for the same chat.
    if (!hasLiveTrack(previewStream, "video") || !hasLiveTrack(previewStream, "audio")) {
      recorder.fail(take, ...lostTracksAdvice(() => prepareVideoNotePreview(take.target)));
      return;
    }
    // No pointer holds a video note, so its take counts as locked from the start, as the panel is
    // told below.
    take.locked = true;
    if (!recorder.record(take, previewStream)) return;
    panel.show({ kind: "video", mode: "recording", locked: true, previewStream, elapsedMs: 0, hint: RECORDING_HINT });
  }

  /** Does nothing while the camera is still turning on. */
  function advance(): void {
    // Serves both the button and the panel's stop control. The chat is looked up only when there
    // is no take, so selecting another chat between clicks does not repeat those checks.
    const take = recorder.current();
    if (take?.recording) {
      recorder.finish();
    } else if (take?.stream) {
      startVideoNoteRecording(take, take.stream);
    } else if (!take) {
      const target = resolveVideoNoteTarget();
      if (target) void turnCameraOn(target);
    }
  }

  function bind(): void {
    videoNoteBtn.addEventListener("click", (event) => {
      stopEvent(event);
      advance();
    });
    permissions.bind();
  }

  // `stop` is the recorder's cancel, unlike the panel's onStop, which moves the note on to its
  // next step.
  return { bind, current: recorder.current, stop: recorder.cancel, interrupt: recorder.interrupt };
}
