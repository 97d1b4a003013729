/*
 * Turns a failed request for a camera or microphone into a text for the user, and tells whether
 * the device was merely busy. Both answers rest on the error's name alone. The capture arbiter
 * uses the busy check to decide on its second attempt, so a name added to the busy list also makes
 * it stop all streams and ask again.
 */
import { asRecord, asText } from "../../readers";

/**
 * Entries in these three lists must be lower case, since errorName lower-cases what it compares.
 */
const DENIED_NAMES = ["notallowederror", "permissiondeniederror", "securityerror"];
const MISSING_NAMES = ["notfounderror", "devicesnotfounderror"];
const BUSY_NAMES = ["notreadableerror", "trackstarterror", "aborterror"];

const DEVICE_TEXTS = {
  camera: {
    denied: "Разрешите доступ к камере в настройках приложения или браузера",
    missing: "Камера не найдена",
    busy: "Камера сейчас недоступна. Закройте приложение, которое использует её, или повторите освобождение.",
    failed: "Не удалось получить доступ к камере",
  },
  microphone: {
    denied: "Разрешите доступ к микрофону в настройках приложения или браузера",
    missing: "Микрофон не найден",
    busy: "Микрофон сейчас недоступен. Закройте приложение, которое использует его, или повторите освобождение.",
    failed: "Не удалось получить доступ к микрофону",
  },
  camera_microphone: {
    denied: "Разрешите доступ к камере и микрофону в настройках приложения или браузера",
    missing: "Камера или микрофон не найдены",
    busy: "Камера или микрофон сейчас недоступны. Закройте приложение, которое использует устройство, или повторите освобождение.",
    failed: "Не удалось получить доступ к камере и микрофону",
  },
};

export type CaptureDevices = keyof typeof DEVICE_TEXTS;

function errorName(error: unknown): string {
  return asText(asRecord(error).name).toLowerCase();
}

export function isDeviceBusyError(error: unknown): boolean {
  return BUSY_NAMES.includes(errorName(error));
}

export function formatMediaAccessError(devices: CaptureDevices, error: unknown): string {
  const { denied, missing, busy, failed } = DEVICE_TEXTS[devices];
  const name = errorName(error);
  if (DENIED_NAMES.includes(name)) return denied;
  if (MISSING_NAMES.includes(name)) return missing;
  // NotReadableError gives the busy text; a name in none of the lists, such as
  // OverconstrainedError, gives the general one.
  return isDeviceBusyError(error) ? busy : failed;
}
