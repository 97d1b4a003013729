// What the video note recorder tells the user when the camera or the microphone cannot be used.

import type { ToastOptions } from "../../core/appearance/toast-feature";
import {
  hasDesktopMediaPermissions,
  type MediaPermissionKind,
  type MediaPermissionResult,
  openDesktopMediaSettings,
} from "../../core/platform/capture/media-permissions";
import type { PreviewIssue } from "./panel/self-preview";

/**
 * Same order as the parameters of `showToast`: the message first, then its options.
 */
type Advice = [message: string, toast: ToastOptions];
type Action = NonNullable<ToastOptions["actions"]>[number];

const DEVICE_TEXTS = {
  camera: {
    settings: "Настройки камеры",
    restricted: "Доступ к камере ограничен macOS. Разрешите Толвире в настройках приватности.",
    blocked: "Разрешите Толвире доступ к камере в настройках macOS",
    denied: "Разрешите камеру в настройках приложения или браузера, затем нажмите видео ещё раз",
  },
  microphone: {
    settings: "Настройки микрофона",
    restricted: "Доступ к микрофону ограничен macOS. Разрешите Толвире в настройках приватности.",
    blocked: "Разрешите Толвире доступ к микрофону в настройках macOS",
    denied: "Разрешите микрофон в настройках приложения или браузера, затем нажмите видео ещё раз",
  },
};

/** The first of the actions is the primary one. */
function warning(message: string, timeoutMs: number, actions: Action[]): Advice {
  // Each action is copied, and its place in the list alone decides `primary`, overwriting a value
  // that the caller may have set. The order that callers choose therefore matters.
  return [
    message,
    { kind: "warn", timeoutMs, actions: actions.map((action, at) => ({ ...action, primary: at === 0 })) },
  ];
}

/** Only the desktop shell can open the system's settings. */
function settingsActions(kind: MediaPermissionKind): Action[] {
  // `void` drops the promise, so the click does not wait for the settings to open.
  const onClick = () => void openDesktopMediaSettings(kind);
  const action = { id: `media_open_${kind}_settings`, label: DEVICE_TEXTS[kind].settings, onClick };
  return hasDesktopMediaPermissions() ? [action] : [];
}

/**
 * In the desktop shell the settings button comes first and is primary. In a browser the spread
 * adds nothing, so the retry moves to index 0 and becomes primary.
 */
function permissionActions(kind: MediaPermissionKind, retry: () => void): Action[] {
  return [...settingsActions(kind), { id: "media_permission_retry", label: "Проверить снова", onClick: retry }];
}

function describeSystemRefusal({ blockedKind, rawStatuses }: MediaPermissionResult): string {
  // Without a `blockedKind` there is no key for `DEVICE_TEXTS`, so the text names both devices.
  if (!blockedKind) return "macOS не выдала доступ к камере и микрофону. Проверьте настройки приватности.";
  const { restricted, blocked } = DEVICE_TEXTS[blockedKind];
  // Only the exact raw status "restricted" gets the text about a limit set by macOS; any other
  // status asks the user to allow access.
  return rawStatuses[blockedKind] === "restricted" ? restricted : blocked;
}

export function systemRefusalAdvice(result: MediaPermissionResult, retry: () => void): Advice {
  // With no blocked kind, the settings button falls back to the camera, though the message names
  // both devices.
  return warning(describeSystemRefusal(result), 11_000, permissionActions(result.blockedKind ?? "camera", retry));
}

export function deniedAdvice(kind: MediaPermissionKind, retry: () => void): Advice {
  return warning(DEVICE_TEXTS[kind].denied, 9000, permissionActions(kind, retry));
}

export function lostTracksAdvice(retry: () => void): Advice {
  const action = { id: "media_preview_retry", label: "Включить снова", onClick: retry };
  return warning("Камера или микрофон стали недоступны. Включите видео ещё раз.", 8000, [action]);
}

export function pictureAdvice(issue: PreviewIssue, retry: () => void): Advice {
  const message =
    issue === "black_frame"
      ? "Камера отдаёт чёрный кадр. Проверьте, включена ли камера, шторка или виртуальная камера."
      : "Камера подключена, но изображение не поступает. Проверьте доступ камеры и попробуйте снова.";
  const action = { id: "media_preview_retry", label: "Повторить", onClick: retry };
  // Trying again goes first here, so it stays primary in the desktop shell too, unlike in
  // `permissionActions`.
  return warning(message, 10_000, [action, ...settingsActions("camera")]);
}
