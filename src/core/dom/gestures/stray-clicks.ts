import { isCoarsePointerUi } from "../../platform/device/device-traits";
import { closestToTarget } from "../event-target";
import { stopEventImmediate } from "../stop-event";
import { DOUBLE_CLICK_MS } from "./double-click";

const DOUBLE_TAP_PX = 24;

/** Phones count every tap as a first one, so a double tap is told by its time and place. */
function isDoubleTap(press: MouseEvent, before: MouseEvent | null): boolean {
  if (!before || !isCoarsePointerUi() || press.timeStamp - before.timeStamp > DOUBLE_CLICK_MS) return false;
  return Math.hypot(press.clientX - before.clientX, press.clientY - before.clientY) <= DOUBLE_TAP_PX;
}

/** What comes and goes as a whole, over other things or in their place. */
const SURFACES = [
  ".chat-lines",
  ".ctx-menu",
  ".modal-page .modal",
  // The viewer is drawn anew for each photo, but its overlay stays, so that quick clicks step on.
  ".overlay",
  // It lies over the composer with its "Отправить".
  ".chat-selection-bar",
  // The tabs of a phone's list come to where its buttons were.
  ".composer-recorder",
  // On a phone, the buttons that call somebody come back to where these were.
  ".hdr-status-actions",
  // The first chip moves the chats to forward to.
  ".forward-row",
  // A found user who has been asked for contact gets a button that takes this back.
  ".result-item",
  // What goes from a row or a list moves the rest.
  ...[".chip", ".msg-react", ".member-row", ".file-row-offer", ".board-sched-item"],
].join();

/** What would save another copy, or unpin the next message. */
const PRESSED_ONCE = "a[download], .chat-pinned-close";

/**
 * An Enter that was to send a message would restart the page, and an Escape turn down the call, if an update or a call had
 * just come up. So these keys do nothing while its buttons rest.
 */
function ignoreStrayKey(event: KeyboardEvent): void {
  if (event.key !== "Enter" && event.key !== "Escape") return;
  const button = document.querySelector(".call-ctl-accept, .modal-update .btn");
  if (button && getComputedStyle(button).pointerEvents === "none") stopEventImmediate(event);
}

/**
 * A menu closes at the click on its item, and a phone's list of chats gives way to the chat. The second click of a
 * double click then falls on whatever has come to light there, and would answer another message or open its link.
 *
 * A button that opens a page stays. Its second press must not take the focus back from the page's field.
 */
export function ignoreStrayClicks(): void {
  let pressed: Element | null = null;
  let lastPress: MouseEvent | null = null;
  let isSecondTap = false;

  function check(event: MouseEvent): void {
    if (event.type === "mousedown") {
      isSecondTap = isDoubleTap(event, lastPress);
      lastPress = event;
    }
    const surface = closestToTarget(event, SURFACES);
    const isRepeated = event.detail > 1 || (event.detail === 1 && isSecondTap);
    const isStray = surface !== pressed || closestToTarget(event, PRESSED_ONCE) !== null;
    if (isRepeated && isStray) {
      stopEventImmediate(event);
    } else if (event.type === "mousedown") {
      pressed = surface;
      if (isRepeated && closestToTarget(event, "button")) event.preventDefault();
    }
  }

  for (const type of ["mousedown", "click", "dblclick"] as const) window.addEventListener(type, check, true);
  window.addEventListener("keydown", ignoreStrayKey, true);
}
