import { isTextField, type TextField } from "../core/dom/build-element";
import { closestToTarget } from "../core/dom/event-target";
import { focusElement } from "../core/dom/focus";
import { stopEvent } from "../core/dom/stop-event";
import { isCoarsePointerUi } from "../core/platform/device/device-traits";

/** What can lie in front and have the keyboard: the app itself, a dialog, a full screen. */
export interface Surface {
  root: HTMLElement;
  /** Takes the focus when the user has no place of their own in the surface. */
  focus?(): void;
}

/** They can take the user away from a field. All others belong to writing, as an arrow or a change of the layout does. */
const LEAVING_KEYS = /^(Enter|Escape|F\d+)$/;

/** What a click leaves open beside the field: the chat's panel, also by a button in it, or a recorder. */
const OPEN_ASIDE = '.right-col:not(.hidden), :is(.chat-info-btn, .composer-action)[aria-pressed="true"]';

/**
 * The one memory of where the user was. A surface that comes to the front, or back to it, gives the focus to the field
 * that the user was typing in, or to the control that they reached by keyboard.
 */
export function createFocusKeeper(app: Surface) {
  const places = new WeakMap<HTMLElement, HTMLElement>();
  let front = app;
  /** The field that the next key would go to; null once the user has done anything but write. */
  let writingIn: TextField | null = null;
  /** The button or link that the mouse pressed last, until the user goes on by keyboard. */
  let clicked: Element | null = null;
  /** The last press, if it was a click by somebody who was writing. */
  let aside: { pressed: Element; field: Element } | null = null;

  function noteWriting({ target }: Event): void {
    writingIn = isTextField(target) ? target : null;
  }

  function noteField(event: Event): void {
    noteWriting(event);
    if (writingIn) places.set(front.root, writingIn);
  }

  function notePlace(element: unknown): void {
    if (element instanceof HTMLElement && element !== document.body) places.set(front.root, element);
  }

  function noteKey(event: KeyboardEvent): void {
    const { target, key } = event;
    if (LEAVING_KEYS.test(key)) writingIn = null;
    // Escape is for what the click has opened. The field would drop an edit or a reply.
    if (key === "Escape" && target === aside?.field && aside.pressed.matches(OPEN_ASIDE)) {
      stopEvent(event);
      document.body.dispatchEvent(new KeyboardEvent("keydown", event));
      return;
    }
    if (target === clicked) return;
    clicked = null;
    notePlace(target);
  }

  function noteStepBack(): void {
    writingIn = null;
  }

  /** A clicked button is no place to come back to, since typing there goes nowhere; one that is used by keyboard is. */
  function notePress(event: PointerEvent): void {
    noteWriting(event);
    if (!isTextField(places.get(front.root))) places.delete(front.root);
    clicked = event.pointerType === "mouse" ? closestToTarget(event, "button, a") : null;
    const field = document.activeElement;
    // A button in the panel may be drawn anew by what it does.
    aside = clicked && isTextField(field) ? { pressed: clicked.closest(".right-col") ?? clicked, field } : null;
  }

  /** The browser focuses what lies under the pointer now, even if the press is passed on to what lay there before. */
  function noteFocused(event: MouseEvent): void {
    if (clicked) clicked = closestToTarget(event, "button, a");
  }

  /** A click takes no focus from who is writing. Preventing that at the press would also keep pictures from being dragged. */
  function noteRelease(event: PointerEvent): void {
    // On Linux, the middle button would paste the marked text, perhaps a password, into the field that has the focus.
    // On a link, which it opens in a new tab, it pastes nothing.
    if (event.button === 1 && !closestToTarget(event, "a, input, textarea")) event.preventDefault();
    if (!aside) return;
    giveFocus(front);
    writingIn = null;
  }

  function giveFocus({ root, focus }: Surface): void {
    // Whoever brought the surface to the front may have chosen a place in it already.
    const focused = document.activeElement;
    if (focused !== root && focused !== clicked && root.contains(focused)) return;
    const place = places.get(root);
    // After a dialog the keyboard of a touch screen rises only if the user asks for it.
    if (root === app.root && isTextField(place) && isCoarsePointerUi()) return;
    focusElement(place);
    if (!place || document.activeElement !== place) focus?.();
  }

  /** Called after each drawing pass with the surface now in front, and whether it may have been left without the focus. */
  function settle(surface: Surface, mayLackFocus = false): void {
    const isNew = surface.root !== front.root;
    front = surface;
    if (!isNew && !mayLackFocus) return;
    // A field has gone under the user's hands, as when a late answer lifts the sign-in page. The focus goes nowhere, since
    // the composer would send the rest of a password to the open chat.
    if (writingIn?.isConnected === false) return;
    // Moving the focus fires handlers that write the state, so it waits until the pass is over.
    queueMicrotask(() => surface.root === front.root && giveFocus(surface));
  }

  document.addEventListener("focusin", noteField);
  document.addEventListener("keydown", noteKey, true);
  document.addEventListener("input", noteWriting, true);
  document.addEventListener("pointerdown", notePress, true);
  document.addEventListener("mousedown", noteFocused, true);
  document.addEventListener("pointerup", noteRelease, true);
  window.addEventListener("popstate", noteStepBack, true);
  return { settle, notePlace };
}
