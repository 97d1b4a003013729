import { createDebouncer } from "./debounce";
import { callMethod, type Methods, membersOnDemand } from "./late-bound";

/** The pause after a failed load. Each further failure doubles it. */
const RETRY_MS = 2000;
const LONGEST_RETRY_MS = 30_000;

interface LazyModuleOptions {
  /** Told of every failed load, for instance to start the recovery reload. */
  onError?: (error: unknown) => void;
}

/**
 * Something that is fetched, and built, at most once, on demand. All callers share the load in flight.
 *
 * A failed load is repeated in two ways. `load`, and what is built on it, is for an action of the user: it tries
 * at once, and when that fails the action is dropped. `want` is for whoever goes on waiting, such as a drawn page:
 * it is called again and again, and itself sees to the pauses between the attempts.
 */
export function lazyModule<Value>(fetchValue: () => Promise<Value>, { onError }: LazyModuleOptions = {}) {
  let value: Value | null = null;
  let loading: Promise<Value | null> | null = null;
  let failures = 0;
  let waiting = new Set<() => void>();
  const pause = createDebouncer(tellWaiting);

  function tellWaiting(): void {
    const told = waiting;
    waiting = new Set();
    for (const askAgain of told) askAgain();
  }

  /** The value, or null when it could not be loaded. Never rejects. */
  function load(): Promise<Value | null> {
    if (loading) return loading;
    pause.cancel();
    loading = fetchValue().then(
      (loaded) => {
        value = loaded;
        return loaded;
      },
      (error: unknown) => {
        loading = null;
        // Before anybody hears of the failure, since the news may itself cause another call of `want`.
        pause.schedule(Math.min(RETRY_MS * 2 ** failures++, LONGEST_RETRY_MS));
        console.warn("A module failed to load", error);
        onError?.(error);
        return null;
      },
    );
    void loading.then(tellWaiting);
    return loading;
  }

  /**
   * The value, or null while it is missing. Then `askAgain` is called once: when the load has ended in either way,
   * or when the pause after a failure is over. Whoever still needs the value calls `want` again from there.
   */
  function want(askAgain: () => void): Value | null {
    if (value !== null) return value;
    waiting.add(askAgain);
    if (!pause.isPending()) void load();
    return null;
  }

  /** For code that installs itself: it is missed until it is here, though nobody asks for it. */
  function keepTrying(): void {
    want(keepTrying);
  }

  /** The user has opened anew what needs the value, so it is tried at once, whatever has failed before. */
  function startAfresh(): void {
    failures = 0;
    pause.cancel();
  }

  /** Runs `action` at once when loaded, otherwise after the load, in call order. A failed load drops it. */
  function whenLoaded(action: (loaded: Value) => void): void {
    if (value !== null) action(value);
    else void load().then((loaded) => loaded !== null && action(loaded));
  }

  return {
    load,
    want,
    keepTrying,
    startAfresh,
    whenLoaded,
    /** Starts the load without waiting for it. */
    preload: (): void => void load(),
    /** The value if it is here already; starts nothing. */
    peek: (): Value | null => value,
    /** For the text that stands in for the value: it stays a failure while further attempts are made. */
    hasFailed: (): boolean => failures > 0,
  };
}

export type LazyModule<Value> = ReturnType<typeof lazyModule<Value>>;

type Commands<Feature> = {
  [Name in keyof Methods<Feature>]: Methods<Feature>[Name] extends (...args: infer Args) => unknown
    ? (...args: Args) => void
    : never;
};

/**
 * A facade whose methods load the feature and run as soon as it is there; their results are dropped.
 *
 * Commands that act on what is open or selected need `readSubject`, which tells what that is. One that had to wait is
 * dropped when the subject has changed by then: "delete", say, would delete the message of the next menu.
 */
export function deferredCommands<Feature extends object>(
  feature: Pick<LazyModule<Feature>, "whenLoaded">,
  readSubject: () => unknown = () => null,
): Commands<Feature> {
  return membersOnDemand((name) => (...args: unknown[]) => {
    const subject = readSubject();
    feature.whenLoaded((loaded) => readSubject() === subject && callMethod(loaded, name, args));
  });
}

/** Like `deferredCommands`, but a call always runs after its caller has finished, also once the feature is there. */
export function asyncCommands<Feature extends object>(feature: LazyModule<Feature>): Commands<Feature> {
  return membersOnDemand((name) => (...args: unknown[]) => {
    void feature.load().then((loaded) => loaded && callMethod(loaded, name, args));
  });
}
