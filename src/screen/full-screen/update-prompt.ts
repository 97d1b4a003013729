/*
 * Builds the full-screen dialog that offers a newer client, with Android or web wording settled
 * once when the dialog is made. The root, heading and buttons are built a single time; each
 * `update` asks a remembered line renderer for the version lines and sets them between the two.
 * Clicks and keys end in the same pair of callbacks, so the dialog itself holds no record of the
 * decision.
 */
import { buildElement } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { setChildren } from "../../core/dom/reconcile";
import { stopEvent } from "../../core/dom/stop-event";
import { isMobileLikeUi } from "../../core/platform/device/device-traits";
import { getNativeAppVersion, isAndroidShell } from "../../core/platform/shells/native-shell";
import { parseBuildId } from "../../core/platform/updates/build-id";
import { memoizeLast } from "../../core/same-inputs";
import type { FullScreenView } from "./screen-parts";

interface UpdateCallbacks {
  onDismiss: () => void;
  onReload: () => void;
}

const ANDROID_LINES = [
  "Вышло новое обновление, и приложение нужно обновить.",
  "Нажмите «Обновить приложение» — откроется актуальный Android APK для установки поверх текущей версии.",
  "Автоустановка без подтверждения пользователя недоступна для sideload APK.",
];
const KEY_HINTS = ["Ctrl+U или Enter (OK) — обновить", "Esc или любая клавиша — позже"];

function renderVersions(text: string, title: string | null): HTMLElement {
  return buildElement("div", { class: "modal-line update-versions", title }, [text]);
}

function renderHint(text: string): HTMLElement {
  return buildElement("div", { class: "modal-line modal-help" }, [text]);
}

function renderAndroidLines(latest: string | null): HTMLElement[] {
  const { versionName, versionCode } = getNativeAppVersion();
  // `||` instead of `??`, so that an empty version also turns into the dash.
  const available = parseBuildId(latest).version || "—";
  return [
    renderVersions(`Установлена версия ${versionName}. Доступна версия ${available}.`, `versionCode ${versionCode}`),
    ...ANDROID_LINES.map(renderHint),
  ];
}

function renderWebLines(latest: string | null, clientVersion: string, mobile: boolean): HTMLElement[] {
  // The running version is parsed, but the announced one is printed as it came. With neither of
  // them known the line reads "web — → —".
  const { version, build } = parseBuildId(clientVersion);
  return [
    renderVersions(`web ${version || "—"} → ${latest || "—"}`, build && `build ${build}`),
    ...(mobile ? [] : KEY_HINTS.map(renderHint)),
  ];
}

function handleKey(event: KeyboardEvent, callbacks: UpdateCallbacks): void {
  // A focused button answers Enter and Space itself: either of them on «Позже» must not update.
  if (event.target instanceof HTMLButtonElement && (event.key === "Enter" || event.key === " ")) {
    // Only the propagation stops here. The browser's default action still turns the key into a
    // click on the focused button, so the callback comes from that click.
    event.stopPropagation();
  } else if (event.key === "Enter") {
    stopEvent(event);
    // A held Enter keeps sending keydown events: all of them are swallowed, but only the first
    // press reloads.
    if (!event.repeat) callbacks.onReload();
  } else if (event.key === "Escape") {
    stopEvent(event);
    callbacks.onDismiss();
  }
}

/** Asks the user to install the version that the server announced. */
export function renderUpdatePrompt(callbacks: UpdateCallbacks): FullScreenView {
  const android = isAndroidShell();
  const heading = android ? "Доступно обновление приложения" : "Обнаружено обновление клиента";
  // The tabindex of -1 lets code focus the root without adding it to the Tab order. The key
  // listener below hears only keys pressed while the focus is on the root or inside it.
  const root = buildElement("div", {
    class: "modal modal-update icon",
    role: "dialog",
    "aria-label": heading,
    tabindex: -1,
  });
  const title = buildElement("div", { class: "modal-title" }, [heading]);
  // Both renderers are called with the web one's three arguments; the Android one uses the first
  // and ignores the others.
  const lines = memoizeLast<Parameters<typeof renderWebLines>, HTMLElement[]>(
    android ? renderAndroidLines : renderWebLines,
  );
  const buttons = buildElement("div", { class: "modal-actions" }, [
    buildButton("btn btn-primary", android ? "Обновить приложение" : "Обновить", callbacks.onReload),
    buildButton("btn", "Позже", callbacks.onDismiss),
  ]);
  root.addEventListener("keydown", (event) => handleKey(event, callbacks));

  return {
    root,
    // The device kind is asked for on every update, so the key hints can come and go while the
    // dialog is open.
    update: ({ updateLatest, clientVersion }) =>
      setChildren(root, [title, ...lines(updateLatest, clientVersion, isMobileLikeUi()), buttons]),
  };
}
