import { createListenerSet } from "../listener-set";
import { stopEvent } from "../stop-event";

const LONG_PRESS_MS = 520;
const LONG_PRESS_MOVE_TOLERANCE_PX = 12;

/** Some browsers end a long press with a click, which would land on the menu that has just opened, or close it. */
function swallowClickOfPress(): void {
  const over = new AbortController();
  const listening = { capture: true, signal: over.signal };
  window.addEventListener("click", stopEvent, listening);
  for (const type of ["click", "pointerdown", "keydown"]) window.addEventListener(type, () => over.abort(), listening);
}

/**
 * A finger or pen, and `withMouse` also the main button, held still inside `surface`. `onPress` is asked
 * as it goes down, and answers with what to do once it has been held long enough, or null to let it pass.
 */
export function createLongPress(
  surface: HTMLElement,
  onPress: (event: PointerEvent) => (() => void) | null,
  { withMouse = false } = {},
) {
  let press: { x: number; y: number; timer: ReturnType<typeof setTimeout> } | null = null;

  function clearLongPress(): void {
    clearTimeout(press?.timer);
    press = null;
  }

  function onPointerDown(event: PointerEvent): void {
    const onHeld = (withMouse || event.pointerType !== "mouse") && event.button === 0 && onPress(event);
    if (!onHeld) return;
    clearLongPress();
    const timer = setTimeout(() => {
      swallowClickOfPress();
      onHeld();
    }, LONG_PRESS_MS);
    press = { x: event.clientX, y: event.clientY, timer };
  }

  function onPointerMove({ clientX, clientY }: PointerEvent): void {
    const movedPx = press ? Math.max(Math.abs(clientX - press.x), Math.abs(clientY - press.y)) : 0;
    if (movedPx > LONG_PRESS_MOVE_TOLERANCE_PX) clearLongPress();
  }

  const listeners = createListenerSet((signal) => {
    surface.addEventListener("pointerdown", onPointerDown, { signal });
    surface.addEventListener("pointermove", onPointerMove, { signal });
    surface.addEventListener("pointerup", clearLongPress, { signal });
    surface.addEventListener("pointercancel", clearLongPress, { signal });
  }, clearLongPress);

  return { ...listeners, clearLongPress };
}
