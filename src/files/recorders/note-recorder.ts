import { pauseActiveVoicePlayback } from "../../chat/voice/voice-playback";
import type { ShowToast, ToastOptions } from "../../core/appearance/toast-feature";
import type { ChatTarget } from "../../core/model/chat-target";
import { type CaptureDevices, formatMediaAccessError } from "../../core/platform/capture/access-errors";
import {
  type AcquireOptions,
  acquireCaptureStream,
  activateCaptureSession,
  beginCaptureSession,
  type CaptureKind,
  type CaptureSession,
  canCapture,
  captureBusyMessage,
  endCaptureSession,
  releaseAllCaptures,
} from "../../core/platform/capture/capture-arbiter";
import { keepScreenLit } from "../../core/platform/capture/lit-screen";
import type { Store } from "../../core/store";
import { markForAutoSend } from "../attach/auto-send";
import type { OpenFileSendModal } from "../attach/file-send-modal";
import { buildNoteFile, type NoteFormat } from "./note-formats";
import type { RecorderPanel } from "./panel/recorder-panel";
import { canRecord, type RecordedMedia, type StreamRecording, startStreamRecording } from "./stream-recording";

/** How long the devices stay on for a recorder that does not report that it has stopped. */
const RECORDER_STOP_TIMEOUT_MS = 1400;
const RECORDER_TICK_MS = 250;

export interface RecorderServices {
  store: Store;
  showToast: ShowToast;
  openFileSendModal: OpenFileSendModal;
}

export interface CapturePlan extends AcquireOptions {
  kind: CaptureKind;
  devices: CaptureDevices;
  constraints: MediaStreamConstraints;
}

/** One note in the making. It outlives its turn as the current one, because its data may come late. */
export interface Take {
  readonly session: CaptureSession;
  readonly target: ChatTarget;
  /** Aborted when it lets go of the devices. */
  readonly ending: AbortController;
  stream: MediaStream | null;
  recording: StreamRecording | null;
  locked: boolean;
  /** What the user has decided. With neither, something else has ended the take, and they are asked. */
  confirmed: boolean;
  canceled: boolean;
}

interface NoteRecorderOptions extends RecorderServices {
  format: NoteFormat;
  plan: CapturePlan;
  panel: RecorderPanel;
  /** Called whenever the current take begins, moves on to its next stage or ends. */
  renderButton: (take: Take | null) => void;
  refreshPermissions: () => void;
  retry: (target: ChatTarget) => void;
}

/** What voice and video notes share: getting the devices, recording, letting go of them, and sending. */
export function createNoteRecorder(options: NoteRecorderOptions) {
  const { showToast, openFileSendModal, format, plan, panel, renderButton } = options;
  let current: Take | null = null;
  let tickTimer: ReturnType<typeof setInterval> | undefined;
  let stopTimer: ReturnType<typeof setTimeout> | undefined;

  /** Frees the devices. False when the take was over already, and a newer one may have its place. */
  function release(take: Take): boolean {
    if (current !== take) return false;
    current = null;
    clearInterval(tickTimer);
    clearTimeout(stopTimer);
    take.ending.abort();
    endCaptureSession(take.session);
    renderButton(null);
    panel.clear();
    return true;
  }

  /** Ends the take and says why, unless the user has given it up meanwhile. */
  function fail(take: Take, message: string, toast: ToastOptions = {}): void {
    if (release(take)) showToast(message, toast);
  }

  /** Reserves the devices for a note to this chat; null, with the reason shown, when there can be none now. */
  function begin(target: ChatTarget): Take | null {
    const session = beginCaptureSession(plan.kind);
    if (!session) {
      showToast(captureBusyMessage());
      return null;
    }
    if (current) release(current);
    pauseActiveVoicePlayback();
    const take: Take = {
      session,
      target,
      ending: new AbortController(),
      stream: null,
      recording: null,
      locked: false,
      confirmed: false,
      canceled: false,
    };
    current = take;
    renderButton(take);
    if (!window.isSecureContext) {
      fail(take, "Запись доступна только по HTTPS", { kind: "warn", timeoutMs: 7000 });
    } else if (!canCapture() || !canRecord()) {
      fail(take, "Запись не поддерживается в этом браузере", { kind: "warn", timeoutMs: 6000 });
    }
    return current;
  }

  function releaseAndRetry(target: ChatTarget): void {
    releaseAllCaptures();
    options.retry(target);
  }

  function reportAccessError(take: Take, error: unknown): null {
    const onClick = () => releaseAndRetry(take.target);
    const actions = [{ id: "media_release_retry", label: "Освободить и повторить", primary: true, onClick }];
    fail(take, formatMediaAccessError(plan.devices, error), { kind: "warn", timeoutMs: 9000, actions });
    options.refreshPermissions();
    return null;
  }

  /** Turns the devices on; null when that failed or the take ended while it waited. */
  async function openStream(take: Take): Promise<MediaStream | null> {
    const stream = await acquireCaptureStream(take.session, plan.constraints, plan).catch((error: unknown) =>
      reportAccessError(take, error),
    );
    if (!stream) return null;
    if (!activateCaptureSession(take.session, stream, interrupt)) {
      fail(take, captureBusyMessage());
      return null;
    }
    take.stream = stream;
    renderButton(take);
    return stream;
  }

  /** Answers whether the note is on its way. Otherwise it waits in the send dialog, since it cannot be made again. */
  function handOver({ confirmed, target }: Take, file: File): boolean {
    if (confirmed) markForAutoSend(file, format.mark);
    return openFileSendModal([file], target, { caption: "" });
  }

  function deliver(take: Take, { chunks, type, durationMs }: RecordedMedia): void {
    release(take);
    if (take.canceled) {
      showToast("Запись отменена", { timeoutMs: 1800 });
    } else if (chunks.length === 0 || durationMs < format.minDurationMs) {
      showToast(format.tooShort, { timeoutMs: 2500 });
    } else if (handOver(take, buildNoteFile(format, chunks, type))) {
      showToast(`${format.title} ${Math.round(durationMs / 1000)} сек`, { kind: "success", timeoutMs: 2200 });
    }
  }

  function record(take: Take, stream: MediaStream): boolean {
    const recording = startStreamRecording(stream, format.preferredTypes, (media) => deliver(take, media));
    if (!recording) {
      fail(take, "Не удалось начать запись", { kind: "error", timeoutMs: 6000 });
      return false;
    }
    take.recording = recording;
    const { signal } = take.ending;
    // Unplugged devices end their tracks, but the browser's recorder may go on without them.
    for (const track of stream.getTracks()) track.addEventListener("ended", interrupt, { signal });
    keepScreenLit(signal);
    tickTimer = setInterval(() => panel.update({ elapsedMs: recording.elapsedMs() }), RECORDER_TICK_MS);
    renderButton(take);
    return true;
  }

  /** Ends the take without the user's word; before the recording has begun, it only turns the devices off. */
  function interrupt(): void {
    const take = current;
    if (take?.recording?.stop()) stopTimer = setTimeout(() => release(take), RECORDER_STOP_TIMEOUT_MS);
    else if (take) release(take);
  }

  /** Sends what was recorded. */
  function finish(): void {
    if (current) current.confirmed = true;
    interrupt();
  }

  function cancel(): void {
    if (current) current.canceled = true;
    interrupt();
  }

  return { current: () => current, begin, fail, openStream, record, finish, cancel, interrupt, releaseAndRetry };
}

/** The states that the two recorder buttons have in common. */
export function renderRecordingState(button: HTMLElement, take: Take | null, pressed: boolean): void {
  button.classList.toggle("is-recording", Boolean(take?.recording));
  button.classList.toggle("is-recording-locked", Boolean(take?.recording && take.locked));
  button.setAttribute("aria-pressed", String(pressed));
}
