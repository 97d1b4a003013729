import type { ShowToast } from "../../core/appearance/toast-feature";
import type { CallMode } from "../../core/model/dialogs/modal-state";
import { formatMediaAccessError } from "../../core/platform/capture/access-errors";
import { canCapture } from "../../core/platform/capture/capture-arbiter";
import { type MediaPermissionKind, queryMediaPermission } from "../../core/platform/capture/media-permissions";

const DEVICES: Record<CallMode, readonly MediaPermissionKind[]> = {
  audio: ["microphone"],
  video: ["microphone", "camera"],
};

const DENIED_TEXTS: Record<MediaPermissionKind, string> = {
  microphone: "Доступ к микрофону запрещён в настройках приложения или браузера",
  camera: "Доступ к камере запрещён в настройках приложения или браузера",
};

/** Opens the device and lets go of it at once; answers why it could not, or null. */
async function probeDevice(device: MediaPermissionKind): Promise<string | null> {
  try {
    const stream = await navigator.mediaDevices.getUserMedia({
      audio: device === "microphone",
      video: device === "camera",
    });
    for (const track of stream.getTracks()) track.stop();
    return null;
  } catch (error) {
    return formatMediaAccessError(device, error);
  }
}

/** Asks for the devices before anybody is rung or answered: inside the meeting a refusal would go unexplained. */
export function createMediaPreflight(showToast: ShowToast) {
  let probing = false;

  async function probe(devices: readonly MediaPermissionKind[]): Promise<boolean> {
    probing = true;
    let refusal: string | null = null;
    for (const device of devices) refusal ??= await probeDevice(device);
    probing = false;
    if (refusal) showToast(refusal, { kind: "warn", timeoutMs: 8000 });
    return refusal === null;
  }

  function isPromptOpen(): boolean {
    if (probing) showToast("Подтвердите запрос камеры/микрофона в приложении", { kind: "info", timeoutMs: 5000 });
    return probing;
  }

  return async function preflightCallMedia(mode: CallMode): Promise<boolean> {
    if (!canCapture()) return true;
    if (isPromptOpen()) return false;
    for (const device of DEVICES[mode]) {
      if ((await queryMediaPermission(device)) !== "denied") continue;
      showToast(DENIED_TEXTS[device], { kind: "warn", timeoutMs: 9000 });
      return false;
    }
    // A double click gets two preflights as far as here.
    return !isPromptOpen() && probe(DEVICES[mode]);
  };
}
