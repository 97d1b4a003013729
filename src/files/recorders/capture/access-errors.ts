/*
 * Turns the error that came from opening a camera or microphone into one Russian sentence for the
 * user. The error is judged by its `name` alone, matched against three lists: access denied,
 * device missing, device busy. `CaptureDevices` picks the wording, and a name from none of the
 * lists gets a general failure text.
 */
import { asRecord, asText } from "../../../core/readers";

const DENIED_NAMES = ["notallowederror", "permissiondeniederror", "securityerror"];
const MISSING_NAMES = ["notfounderror", "devicesnotfounderror"];
const BUSY_NAMES = ["notreadableerror", "trackstarterror", "aborterror"];

const DEVICE_TEXTS = {
  camera: {
    dative: "камере",
    missing: "Камера не найдена",
    busy: "Камера сейчас недоступна. Закройте приложение, которое использует её, или повторите освобождение.",
  },
  microphone: {
    dative: "микрофону",
    missing: "Микрофон не найден",
    busy: "Микрофон сейчас недоступен. Закройте приложение, которое использует его, или повторите освобождение.",
  },
  camera_microphone: {
    dative: "камере и микрофону",
    missing: "Камера или микрофон не найдены",
    busy: "Камера или микрофон сейчас недоступны. Закройте приложение, которое использует устройство, или повторите освобождение.",
  },
};

export type CaptureDevices = keyof typeof DEVICE_TEXTS;

function errorName(error: unknown): string {
  // The lists hold lower-case names, so "NotReadableError" has to become "notreadableerror" before
  // it can match as busy.
  return asText(asRecord(error).name).toLowerCase();
}

export function isDeviceBusyError(error: unknown): boolean {
  return BUSY_NAMES.includes(errorName(error));
}

export function formatMediaAccessError(devices: CaptureDevices, error: unknown): string {
  const { dative, missing, busy } = DEVICE_TEXTS[devices];
  const name = errorName(error);
  if (DENIED_NAMES.includes(name)) return `Разрешите доступ к ${dative} в настройках приложения или браузера`;
  if (MISSING_NAMES.includes(name)) return missing;
  return isDeviceBusyError(error) ? busy : `Не удалось получить доступ к ${dative}`;
}
