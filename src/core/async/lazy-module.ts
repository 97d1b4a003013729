import { callMethod, type Methods, membersOnDemand } from "./late-bound";

interface LazyModuleOptions {
  /** Told of every failed load, for instance to start the recovery reload. */
  onError?: (error: unknown) => void;
}

/**
 * Something that is fetched, and built, at most once, on demand. Callers share the load in flight;
 * a failed load is forgotten, so the next call tries again.
 */
export function lazyModule<Value>(fetchValue: () => Promise<Value>, { onError }: LazyModuleOptions = {}) {
  let value: Value | null = null;
  let loading: Promise<Value | null> | null = null;

  /** The value, or null when it could not be loaded. Never rejects. */
  function load(): Promise<Value | null> {
    loading ??= fetchValue().then(
      (loaded) => {
        value = loaded;
        return loaded;
      },
      (error: unknown) => {
        loading = null;
        console.warn("A module failed to load", error);
        onError?.(error);
        return null;
      },
    );
    return loading;
  }

  /** Runs `action` at once when loaded, otherwise after the load, in call order. A failed load drops it. */
  function whenLoaded(action: (loaded: Value) => void): void {
    if (value !== null) action(value);
    else void load().then((loaded) => loaded !== null && action(loaded));
  }

  return {
    load,
    whenLoaded,
    /** Starts the load without waiting for it. */
    preload: (): void => void load(),
    /** The value if it is here already; starts nothing. */
    peek: (): Value | null => value,
  };
}

export type LazyModule<Value> = ReturnType<typeof lazyModule<Value>>;

type Commands<Feature> = {
  [Name in keyof Methods<Feature>]: Methods<Feature>[Name] extends (...args: infer Args) => unknown
    ? (...args: Args) => void
    : never;
};

/** A facade whose methods load the feature and run as soon as it is there; their results are dropped. */
export function deferredCommands<Feature extends object>(feature: LazyModule<Feature>): Commands<Feature> {
  return membersOnDemand((name) => (...args: unknown[]) => {
    feature.whenLoaded((loaded) => callMethod(loaded, name, args));
  });
}

/** Like `deferredCommands`, but a call always runs after its caller has finished, also once the feature is there. */
export function asyncCommands<Feature extends object>(feature: LazyModule<Feature>): Commands<Feature> {
  return membersOnDemand((name) => (...args: unknown[]) => {
    void feature.load().then((loaded) => loaded && callMethod(loaded, name, args));
  });
}
