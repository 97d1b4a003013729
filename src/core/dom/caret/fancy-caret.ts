import { oncePerFrame } from "../../async/next-frame";
import { getTouchPoints, isIosDevice } from "../../platform/device/device-traits";
import { hasCoarsePointer } from "../../platform/device/media-query";
import { buildElement, isTextField, type TextField } from "../build-element";
import { measureCaretPosition } from "./caret-position";

const INSTALLED_FLAG = "__tolvira_fancy_caret_installed";
const OFF_SCREEN = "-9999px";
const MIRROR_STYLE =
  "position: fixed; left: 0; top: 0; z-index: -1; overflow: hidden; visibility: hidden; pointer-events: none";

/** After any of these the caret may have moved, or the field under it: a dialog takes the focus as it slides in. */
const CARET_EVENTS = [
  "selectionchange",
  "scroll",
  "input",
  "keydown",
  "keyup",
  "mousedown",
  "mouseup",
  "touchstart",
  "touchend",
  "click",
  "compositionstart",
  "compositionupdate",
  "compositionend",
  "animationend",
  "transitionend",
];

/** Dialog fields and single-line inputs. The composer keeps the native caret, and a password is never mirrored. */
function isFancyCaretField(field: unknown): field is TextField {
  if (!isTextField(field) || field.type === "password") return false;
  return field.dataset.fancyCaret?.toLowerCase() !== "off" && field.matches(".modal-input, input.input");
}

/** Draws the app's own caret over fields. Touch screens keep theirs, with its selection handles. */
export function installFancyCaret(): void {
  if (INSTALLED_FLAG in window || isIosDevice() || hasCoarsePointer() || getTouchPoints() > 0) return;
  Reflect.set(window, INSTALLED_FLAG, true);

  const caret = buildElement("div", { class: "fancy-caret", "aria-hidden": true });
  const mirror = buildElement("div", { "aria-hidden": true });
  mirror.style.cssText = MIRROR_STYLE;
  document.body.append(caret, mirror);
  const { schedule } = oncePerFrame(update);
  let tracked: { field: TextField; caretColor: string } | null = null;

  function update(): void {
    if (!tracked) return;
    const { field } = tracked;
    const { selectionStart, selectionEnd } = field;
    if (document.activeElement !== field) release();
    else if (field.disabled || selectionStart === null || selectionStart !== selectionEnd) showNativeCaret();
    else showAt(field, selectionStart);
  }

  function showAt(field: TextField, index: number): void {
    for (const [name, px] of Object.entries(measureCaretPosition(mirror, field, index))) {
      caret.style.setProperty(name, `${Math.round(px)}px`);
    }
    caret.classList.add("on");
    field.style.caretColor = "transparent";
  }

  function showNativeCaret(): void {
    if (!tracked) return;
    tracked.field.style.caretColor = tracked.caretColor;
    caret.classList.remove("on");
    caret.style.left = OFF_SCREEN;
    caret.style.top = OFF_SCREEN;
  }

  function release(): void {
    showNativeCaret();
    mirror.replaceChildren();
    tracked = null;
  }

  function track({ target }: Event): void {
    release();
    if (!isFancyCaretField(target)) return;
    tracked = { field: target, caretColor: target.style.caretColor };
    schedule();
  }

  function onActivity({ target }: Event): void {
    // Measuring scrolls the mirror, which must not ask for the next measurement.
    if (tracked && target !== mirror) schedule();
  }

  document.addEventListener("focusin", track);
  document.addEventListener("focusout", release);
  window.addEventListener("resize", onActivity);
  for (const type of CARET_EVENTS) document.addEventListener(type, onActivity, { capture: true, passive: true });
}
