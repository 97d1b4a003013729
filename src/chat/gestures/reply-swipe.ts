/*
 * Follows one press on a message until its release and starts a reply if the line was pulled far
 * enough. The handlers share a single swipe record: the press creates it, a clear move to the
 * right marks it as started, and the release commits or drops it. Long press listens to the same
 * touch, so a swipe that starts cancels it.
 */
import { closestToTarget } from "../../core/dom/event-target";
import { createListenerSet } from "../../core/dom/listener-set";
import { clamp } from "../../core/numbers";
import { isWherePut } from "../scroll/sticky-bottom";
import { type HeldMessage, locateHeldMessage } from "../selection/held-message";
import type { MessageGestureOptions } from "./gesture-options";
import { CONTROLS, findMessageAt, pointedAt } from "./message-target";
import { startReply } from "./reply-start";

const START_PX = 10;
const DIRECTION_MARGIN_PX = 12;
const COMMIT_PX = 56;
const TRAVEL_LIMIT_PX = 84;
const CLICK_SUPPRESSION_MS = 800;

interface Swipe {
  line: HTMLElement;
  held: HeldMessage;
  press: PointerEvent;
  started: boolean;
}

function drawOffset(line: HTMLElement, dx: number): void {
  const offset = clamp(dx, 0, TRAVEL_LIMIT_PX);
  line.style.setProperty("--msg-swipe-x", `${offset}px`);
  // Full strength is reached exactly where a release would commit: 28 px gives 0.5 and 56 px gives
  // 1, while the line itself can travel on to 84 px.
  line.style.setProperty("--msg-swipe-alpha", String(Math.min(1, offset / COMMIT_PX)));
}

/** Pulling a message to the right with a finger or a pen starts a reply to it. */
export function createReplySwipeFeature(options: MessageGestureOptions & { onClearLongPress: () => void }) {
  const { store, layout, clickGuard, onClearLongPress } = options;
  let swipe: Swipe | null = null;

  function reset(): void {
    if (swipe?.started) {
      drawOffset(swipe.line, 0);
      swipe.line.removeAttribute("data-reply-swipe");
    }
    swipe = null;
  }

  function onPointerDown(press: PointerEvent): void {
    const state = store.get();
    if (press.pointerType === "mouse" || press.button !== 0 || state.editing) return;
    // Browsers hand a touch to any button near it, and in a short bubble the sender's name is always near.
    // A press that is passed on to where its line has moved is exact.
    const spot = press.isTrusted ? pointedAt(press) : press;
    const held = closestToTarget(spot, CONTROLS) ? null : findMessageAt(state, press);
    const line = closestToTarget(press, ".msg");
    if (!held || !line || held.message.kind === "sys") return;
    // A press that never got its end may have left another line shifted, so that one is put back
    // before the record is replaced.
    reset();
    swipe = { line, held, press, started: false };
  }

  function onPointerMove(event: PointerEvent): void {
    if (event.pointerId !== swipe?.press.pointerId) return;
    const dx = event.clientX - swipe.press.clientX;
    if (!swipe.started) {
      // The pull must exceed the vertical drift by 12 px: with 5 px of drift it starts at 17 px,
      // so a mostly vertical move is left to scrolling.
      const dy = Math.abs(event.clientY - swipe.press.clientY);
      // Once the long press has opened its menu, the same finger pulls nothing behind it.
      if (dx < START_PX || dx < dy + DIRECTION_MARGIN_PX || store.get().modal) return;
      swipe.started = true;
      swipe.line.setAttribute("data-reply-swipe", "1");
      onClearLongPress();
    }
    if (dx > 0) event.preventDefault();
    drawOffset(swipe.line, dx);
  }

  function onReplySwipeCommit(held: HeldMessage): void {
    // Messages may have come or gone since the press, so the place is looked up anew. The click is
    // held back only if a reply really started.
    const place = locateHeldMessage(store.get(), held);
    if (place && startReply(options, place)) clickGuard.suppressChatClickFor(CLICK_SUPPRESSION_MS);
  }

  function onPointerUp(event: PointerEvent): void {
    if (event.pointerId !== swipe?.press.pointerId) return;
    // Only the distance at release counts, so pulling the line back below 56 px gives the reply
    // up.
    if (swipe.started && event.clientX - swipe.press.clientX >= COMMIT_PX) onReplySwipeCommit(swipe.held);
    reset();
  }

  return createListenerSet((signal) => {
    const { chat, chatHost } = layout;
    chat.addEventListener("pointerdown", onPointerDown, { signal });
    // Must not be passive, or the browser would ignore the preventDefault call in onPointerMove.
    chat.addEventListener("pointermove", onPointerMove, { passive: false, signal });
    chat.addEventListener("pointerup", onPointerUp, { signal });
    chat.addEventListener("pointercancel", reset, { signal });
    chatHost.addEventListener("scroll", () => isWherePut(chatHost) || reset(), { capture: true, signal });
  }, reset);
}
