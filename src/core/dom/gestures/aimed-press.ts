/** Nobody sees a change and acts on it any sooner. */
const REACTION_MS = 300;
/** In one step. A hand slows down before it presses, but a program that has looked where a row is goes there at once. */
const JUMP_PX = 50;

function measure(part: Element) {
  return { part, at: part.getBoundingClientRect() };
}

type Place = ReturnType<typeof measure>;

/**
 * The rows of a list move when somebody comes online, writes or leaves. A press that follows at once was aimed at what
 * stood there before, and is passed on to that. If it has left the list, the press does nothing.
 */
export function createAim(list: HTMLElement) {
  let past: { until: number; places: Place[] }[] = [];
  let aimed: Place | undefined;

  const look = () => [...list.querySelectorAll("button, .avatar")].map(measure);

  /** To be called before rows move. */
  function remember(): void {
    const until = performance.now();
    past = [...past.filter((view) => view.until > until - REACTION_MS), { until, places: look() }];
  }

  /** The user has turned to other rows, and knows it: a press counts as it falls. */
  function forget(): void {
    past = [];
  }

  function passOn(event: PointerEvent): void {
    const { type, target, detail, clientX: x, clientY: y, timeStamp } = event;
    const isByKeyboard = type === "click" && detail === 0;
    if (!event.isTrusted || isByKeyboard || !(target instanceof Node && list.contains(target))) return;
    const isHere = ({ at }: Place) => at.left <= x && x < at.right && at.top <= y && y < at.bottom;
    if (type === "pointerdown") {
      const seen = past.find(({ until }) => until > timeStamp - REACTION_MS);
      aimed = (seen?.places ?? look()).findLast(isHere);
    }
    if (!aimed || !isHere(aimed) || isHere(measure(aimed.part))) return;
    event.stopImmediatePropagation();
    const { part } = aimed;
    if (!part.isConnected || !part.dispatchEvent(new PointerEvent(type, event))) event.preventDefault();
  }

  for (const type of ["pointerdown", "contextmenu", "click"] as const) window.addEventListener(type, passOn, true);
  window.addEventListener("scroll", ({ target }) => target instanceof Node && target.contains(list) && forget(), true);
  list.addEventListener("pointermove", ({ movementX, movementY }) => {
    if (Math.hypot(movementX, movementY) > JUMP_PX) forget();
  });

  return { remember, forget };
}
