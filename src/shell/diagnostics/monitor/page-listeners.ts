import { closestToTarget } from "../../../core/dom/event-target";
import { redactDebugUrl, truncateText, withoutBlanks } from "../debug-values";
import type { HookContext } from "./hook-context";

const classOf = (element: Element) => truncateText(element.getAttribute("class") ?? "", 120);
const actionOf = (event: Event) => closestToTarget(event, "[data-action]")?.dataset.action;
const fileDataOf = (event: Event) => closestToTarget(event, "[data-file-id]")?.dataset;

/** What happens in a field is never recorded: it may be a password. */
function isEditableTarget({ target }: Event): boolean {
  return target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea, select"));
}

function describeDebugTarget(event: Event) {
  const { target } = event;
  if (!(target instanceof Element)) return null;
  const file = fileDataOf(event);
  const marks = withoutBlanks({ action: actionOf(event), fileId: file?.fileId, msgIdx: file?.msgIdx });
  return { tag: target.tagName.toLowerCase(), cls: classOf(target), ...marks };
}

export function installDebugDomListeners({ push, pushError, logToHud, refreshPanel, signal }: HookContext): void {
  function record(kind: string, data: unknown, hudLine?: string): void {
    push(kind, data);
    if (hudLine) logToHud(hudLine);
    refreshPanel();
  }

  function recordError(kind: string, hudLine: string, error: unknown, extra?: unknown): void {
    pushError(kind, error, extra);
    logToHud(hudLine);
    refreshPanel();
  }

  function onClick(event: MouseEvent): void {
    const action = actionOf(event);
    if (!isEditableTarget(event)) record("ui.click", describeDebugTarget(event), action && `click:${action}`);
  }

  function onPointer(event: PointerEvent): void {
    if (isEditableTarget(event)) return;
    const { type, pointerType: pt, clientX, clientY } = event;
    record("ui.pointer", { ...describeDebugTarget(event), type, pt, x: Math.round(clientX), y: Math.round(clientY) });
  }

  function onKey(event: KeyboardEvent): void {
    const { key, altKey: alt, ctrlKey: ctrl, metaKey: meta, shiftKey: shift } = event;
    if (!isEditableTarget(event) && key.length > 1) record("ui.key", { key, alt, ctrl, meta, shift });
  }

  function onScriptError({ error, message, filename, lineno: line, colno: col }: ErrorEvent): void {
    if (!error) return;
    const extra = { message: truncateText(message, 300), src: truncateText(filename, 160), line, col };
    recordError("window.error", "window.error", error, extra);
  }

  function onResourceError(event: Event): void {
    const { target } = event;
    if (!(target instanceof HTMLImageElement || target instanceof HTMLVideoElement)) return;
    const src = redactDebugUrl(target.currentSrc || target.src);
    const media = { fileId: fileDataOf(event)?.fileId ?? null, src, cls: classOf(target) };
    if (target instanceof HTMLImageElement) {
      const { naturalWidth: w, naturalHeight: h, complete } = target;
      record("resource.img.error", { ...media, w, h, complete }, "img.error");
    } else record("resource.video.error", { ...media, err: String(target.error?.code ?? "") }, "video.error");
  }

  function onRejection({ reason }: PromiseRejectionEvent): void {
    recordError("window.unhandledrejection", "unhandledrejection", reason);
  }

  const onVisibility = () => record("app.visibility", { state: document.visibilityState, hidden: document.hidden });
  const onNetwork = ({ type }: Event) => record("app.online", { online: type === "online" });
  const onFocus = ({ type }: Event) => record("app.focus", { focused: type === "focus" });
  const onTransition = ({ type, persisted }: PageTransitionEvent) => record(`app.${type}`, { persisted });

  const capturing = { capture: true, signal };
  document.addEventListener("click", onClick, capturing);
  document.addEventListener("keydown", onKey, capturing);
  document.addEventListener("visibilitychange", onVisibility, { signal });
  window.addEventListener("error", onScriptError, { signal });
  window.addEventListener("error", onResourceError, capturing);
  window.addEventListener("unhandledrejection", onRejection, { signal });
  for (const type of ["pointerdown", "pointerup"] as const) document.addEventListener(type, onPointer, capturing);
  for (const type of ["pageshow", "pagehide"] as const) window.addEventListener(type, onTransition, capturing);
  for (const type of ["online", "offline"]) window.addEventListener(type, onNetwork, { signal });
  for (const type of ["focus", "blur"]) window.addEventListener(type, onFocus, { signal });
}
