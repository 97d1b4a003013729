import { oncePerFrame } from "../../../core/async/next-frame";
import { closestToTarget } from "../../../core/dom/event-target";

/** Nobody sees a change and acts on it any sooner. */
const REACTION_MS = 300;
/** In one step. A hand slows down before it presses, but a program that has looked where a row is goes there at once. */
const JUMP_PX = 50;

/** A row and where it was, from the top of what the scroller holds. */
interface Place {
  row: HTMLElement;
  top: number;
  bottom: number;
}

/**
 * Rows move when somebody comes online or writes. A press that follows at once was aimed at the row that stood there
 * before, and is passed on to that one. If it has left the list, the press does nothing.
 */
export function createAim(scroller: HTMLElement, list: HTMLElement) {
  let shown: { since: number; places: Place[] }[] = [];
  let jumpedAt = 0;
  let aimed: Place | undefined;

  function look(): void {
    const since = performance.now();
    const places = [...list.querySelectorAll<HTMLElement>(".row")].map((row) => {
      const top = row.offsetTop;
      return { row, top, bottom: top + row.offsetHeight };
    });
    const oldest = shown.findLastIndex((view) => view.since <= since - REACTION_MS);
    shown = [...shown.slice(Math.max(0, oldest)), { since, places }];
  }

  // Right after the paint, measuring costs no layout.
  const { schedule: noteDrawing } = oncePerFrame(() => setTimeout(look));

  /** The user has turned to other rows, and knows it: a press counts as it falls. */
  function startAnew(): void {
    shown = [];
    noteDrawing();
  }

  function isAt({ top, bottom }: Place, { clientY }: MouseEvent): boolean {
    const y = clientY - scroller.getBoundingClientRect().top + scroller.scrollTop;
    return top <= y && y < bottom;
  }

  function findAimed(press: PointerEvent): Place | undefined {
    const aimedAt = Math.max(press.timeStamp - REACTION_MS, jumpedAt);
    const view = shown.findLast(({ since }) => since <= aimedAt) ?? shown[0];
    return view?.places.find((place) => isAt(place, press));
  }

  function passOn(event: PointerEvent): void {
    const { type, target, detail } = event;
    const isByKeyboard = type === "click" && detail === 0;
    if (!event.isTrusted || isByKeyboard || !(target instanceof Node && list.contains(target))) return;
    if (type === "pointerdown") aimed = findAimed(event);
    if (!aimed || aimed.row.contains(target) || !isAt(aimed, event)) return;
    event.stopImmediatePropagation();
    const part = (closestToTarget(event, ".avatar") && aimed.row.querySelector(".avatar")) ?? aimed.row;
    if (!part.isConnected || !part.dispatchEvent(new PointerEvent(type, event))) event.preventDefault();
  }

  for (const type of ["pointerdown", "contextmenu", "click"] as const) window.addEventListener(type, passOn, true);
  scroller.addEventListener("scroll", startAnew, { passive: true });
  window.addEventListener("pointermove", ({ movementX, movementY, timeStamp }) => {
    if (Math.hypot(movementX, movementY) > JUMP_PX) jumpedAt = timeStamp;
  });

  return { noteDrawing, startAnew };
}
