import { closestToTarget } from "../event-target";
import { stopEventImmediate } from "../stop-event";

/**
 * What comes and goes as a whole, over other things or in their place. The viewer is drawn anew for each photo, but its
 * overlay stays, so that quick clicks step on.
 */
const SURFACES = ".ctx-menu, .modal-page .modal, .overlay, .chat-lines";

/**
 * A menu closes at the click on its item, and a phone's list of chats gives way to the chat. The second click of a
 * double click then falls on whatever has come to light there, and would answer another message or open its link.
 */
export function ignoreStrayClicks(): void {
  let pressed: Element | null = null;

  function check(event: MouseEvent): void {
    const surface = closestToTarget(event, SURFACES);
    if (event.detail > 1 && surface !== pressed) stopEventImmediate(event);
    else if (event.type === "mousedown") pressed = surface;
  }

  for (const type of ["mousedown", "click", "dblclick"] as const) window.addEventListener(type, check, true);
}
