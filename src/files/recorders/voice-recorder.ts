import { stopEvent } from "../../core/dom/stop-event";
import type { ChatTarget } from "../../core/model/chat-target";
import { VOICE_NOTE } from "./note-formats";
import {
  type CapturePlan,
  createNoteRecorder,
  type RecorderServices,
  renderRecordingState,
  type Take,
} from "./note-recorder";
import { createRecorderPanel } from "./panel/recorder-panel";
import { createPermissionDisplay } from "./permission-display";
import { resolveRecordingTarget } from "./recording-target";

const VOICE_LOCK_DISTANCE_PX = 70;
const VOICE_CANCEL_DISTANCE_PX = 70;
/** The click that follows a press belongs to that press, also when the press was refused. */
const VOICE_CLICK_SUPPRESS_MS = 650;

const PLAN: CapturePlan = { kind: "voice", devices: "microphone", constraints: { audio: true }, retryCooldownMs: 360 };

/** One press of the button. It lasts until the release, even when its take ends earlier or never began. */
interface Gesture {
  pointerId: number;
  x: number;
  y: number;
  take: Take | null;
}

function capturePointer(button: HTMLElement, pointerId: number): void {
  try {
    button.setPointerCapture(pointerId);
  } catch {
    // The pointer is gone already.
  }
}

/** Hold to record and release to send; slide up to lock, left to cancel. A bare click records hands-free. */
export function createVoiceRecorderFeature({ voiceBtn, ...services }: RecorderServices & { voiceBtn: HTMLElement }) {
  const { store, showToast } = services;
  const permissions = createPermissionDisplay({
    button: voiceBtn,
    kinds: ["microphone"],
    labelSuffix: () => ". Нет доступа к микрофону.",
  });
  const panel = createRecorderPanel({
    anchorButton: voiceBtn,
    onStop: () => recorder.finish(),
    onCancel: () => recorder.cancel(),
  });
  const recorder = createNoteRecorder({
    ...services,
    format: VOICE_NOTE,
    plan: PLAN,
    panel,
    renderButton,
    refreshPermissions: permissions.refresh,
    retry: startLocked,
  });
  let gesture: Gesture | null = null;
  let ignoreClicksUntil = 0;

  function renderButton(take: Take | null): void {
    renderRecordingState(voiceBtn, take, Boolean(take?.recording));
  }

  function resolveVoiceTarget(): ChatTarget | null {
    return resolveRecordingTarget(store, showToast, { signingIn: "Авторизация…", noChat: "Выберите чат слева" });
  }

  async function startVoiceRecording(take: Take): Promise<void> {
    const { microphone } = await permissions.refresh();
    if (microphone === "denied") {
      recorder.fail(take, "Разрешите микрофон в настройках приложения или браузера", { kind: "warn", timeoutMs: 7000 });
      return;
    }
    const stream = await recorder.openStream(take);
    if (!stream || !recorder.record(take, stream)) return;
    panel.show({ kind: "voice", mode: "recording", locked: take.locked, elapsedMs: 0 });
    const releasedMeanwhile = !take.locked && gesture?.take !== take;
    if (releasedMeanwhile) recorder.finish();
  }

  function startLocked(target: ChatTarget): void {
    const take = recorder.begin(target);
    if (!take) return;
    take.locked = true;
    void startVoiceRecording(take);
  }

  /** The take that the pointer still decides on: neither over, nor locked, nor cancelled. */
  function heldTake({ take }: Gesture): Take | null {
    return take && take === recorder.current() && !take.locked && !take.canceled ? take : null;
  }

  function onPress(event: PointerEvent): void {
    if (event.button !== 0 || recorder.current()?.recording) return;
    stopEvent(event);
    capturePointer(voiceBtn, event.pointerId);
    ignoreClicksUntil = Date.now() + VOICE_CLICK_SUPPRESS_MS;
    const target = resolveVoiceTarget();
    const take = target && recorder.begin(target);
    gesture = { pointerId: event.pointerId, x: event.clientX, y: event.clientY, take };
    if (take) void startVoiceRecording(take);
  }

  function onMove({ pointerId, clientX, clientY }: PointerEvent): void {
    if (gesture?.pointerId !== pointerId) return;
    const take = heldTake(gesture);
    if (!take) return;
    if (gesture.y - clientY > VOICE_LOCK_DISTANCE_PX) {
      take.locked = true;
      renderButton(take);
      panel.update({ locked: true });
    } else if (gesture.x - clientX > VOICE_CANCEL_DISTANCE_PX) {
      panel.update({ canceling: true });
      recorder.cancel();
    }
  }

  function onRelease({ pointerId }: PointerEvent): void {
    if (gesture?.pointerId !== pointerId) return;
    const take = heldTake(gesture);
    gesture = null;
    ignoreClicksUntil = Date.now() + VOICE_CLICK_SUPPRESS_MS;
    if (take?.recording) recorder.finish();
  }

  function onClick(): void {
    if (Date.now() < ignoreClicksUntil) return;
    if (recorder.current()?.recording) {
      // The second click of a double click may come when the note is over.
      ignoreClicksUntil = Date.now() + VOICE_CLICK_SUPPRESS_MS;
      recorder.finish();
      return;
    }
    const target = resolveVoiceTarget();
    if (target) startLocked(target);
  }

  function bind(): void {
    voiceBtn.addEventListener("pointerdown", onPress);
    voiceBtn.addEventListener("pointermove", onMove);
    voiceBtn.addEventListener("pointerup", onRelease);
    voiceBtn.addEventListener("pointercancel", onRelease);
    voiceBtn.addEventListener("click", onClick);
    // On a touch screen a long press would open the browser's menu and end the hold.
    voiceBtn.addEventListener("contextmenu", (event) => gesture && event.preventDefault());
    permissions.bind();
  }

  return { bind, current: recorder.current, stop: recorder.cancel, interrupt: recorder.interrupt };
}
