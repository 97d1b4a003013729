/** Nobody sees a change and acts on it any sooner. */
const REACTION_MS = 300;
/** What stood somewhere for less than a frame was never seen there. */
const FRAME_MS = 16;
/** In one step. A hand slows down before it presses, but a program that has looked where a row is goes there at once. */
const JUMP_PX = 10;
/** Browsers hand a finger's click to a button near it, and name a place on that. */
const CLICK_SLOP_PX = 24;

function measure(part: Element) {
  return { part, at: part.getBoundingClientRect() };
}

type Place = ReturnType<typeof measure>;

interface AimOptions {
  /** All that can move by itself; what lies inside another part comes after it. */
  findParts: () => Iterable<Element>;
  /** The element that a part has now, if it has been built anew. */
  findLatest: (part: Element) => Element;
  /** Asked at each scroll event, since the app scrolls too. */
  isScrolledByUser: () => boolean;
}

/**
 * Rows and messages move when somebody comes online, writes or leaves. A press that follows at once was aimed at what
 * stood there before, and is passed on to that. If it has gone, and a neighbour has moved up, the press does nothing.
 */
export function createAim(list: HTMLElement, options: Partial<AimOptions> = {}) {
  const {
    findParts = () => list.querySelectorAll("button, .avatar"),
    findLatest = (part) => part,
    isScrolledByUser = () => true,
  } = options;
  let past: { until: number; places: Place[] }[] = [];
  let aimed: (Place & { x: number; y: number; places: Place[] }) | undefined;
  let isClickAtWork = false;
  let jumpedAt = Number.NEGATIVE_INFINITY;

  const look = () => Array.from(findParts(), measure);

  /** To be called before anything moves. */
  function remember(): void {
    const now = performance.now();
    past = past.filter(({ until }) => until > now - REACTION_MS);
    if (!isClickAtWork && !past.some(({ until }) => until > now - FRAME_MS)) past.push({ until: now, places: look() });
  }

  /** The user has turned to other rows, and knows it: a press counts as it falls. */
  function forget(): void {
    past = [];
  }

  function passOn(event: MouseEvent): void {
    const { type, target, detail, clientX: x, clientY: y, timeStamp } = event;
    if (type === "click") {
      // What moves by the user's own click comes as no surprise.
      isClickAtWork = true;
      setTimeout(() => {
        isClickAtWork = false;
      });
    }
    const isByKeyboard = type === "click" && detail === 0;
    if (!event.isTrusted || isByKeyboard || !(target instanceof Node && list.contains(target))) return;
    if (type === "pointerdown") {
      // Some phones may tell the time of day instead.
      const pressedAt = Math.min(timeStamp, performance.now());
      const seen = past.find(({ until }) => until > Math.max(pressedAt - REACTION_MS, jumpedAt));
      const isHere = ({ at }: Place) => at.left <= x && x < at.right && at.top <= y && y < at.bottom;
      const places = seen?.places ?? look();
      const place = places.findLast(isHere);
      aimed = place && { ...place, x, y, places };
    }
    const press = aimed;
    // Assistive software clicks without a press. A double click is told of after its second click.
    if (type !== "pointerdown" && (type !== "click" || detail !== 2)) aimed = undefined;
    if (!press || Math.hypot(x - press.x, y - press.y) > CLICK_SLOP_PX) return;
    const part = findLatest(press.part);
    const { left, top } = part.getBoundingClientRect();
    const [dx, dy] = [left - press.at.left, top - press.at.top];
    if (Math.hypot(dx, dy) < 1) return;
    // What is new here has taken its place: a message that of its placeholder, an album that of its first photo.
    if (!part.isConnected && !press.places.some((other) => findLatest(other.part).contains(target))) return;
    event.stopImmediatePropagation();
    // Where the part is out of view, nothing in it can be found.
    const hit = document.elementFromPoint(press.x + dx, press.y + dy);
    const goal = hit && part.contains(hit) ? hit : part;
    const isRefused = !part.isConnected || !goal.dispatchEvent(new PointerEvent(type, event));
    // A link that has come to lie here would open as well.
    if (isRefused || type === "click") event.preventDefault();
  }

  for (const type of ["pointerdown", "contextmenu", "click", "dblclick"] as const)
    window.addEventListener(type, passOn, true);
  // A finger that scrolls has pressed, but no click follows.
  window.addEventListener("pointercancel", () => (aimed = undefined), true);
  const onScroll = ({ target }: Event) =>
    target instanceof Node && target.contains(list) && isScrolledByUser() && forget();
  window.addEventListener("scroll", onScroll, true);
  list.addEventListener("pointermove", ({ movementX, movementY }) => {
    jumpedAt = Math.hypot(movementX, movementY) > JUMP_PX ? performance.now() : Number.NEGATIVE_INFINITY;
  });

  return { remember, forget };
}
