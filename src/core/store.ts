import type { AppState } from "./model/app-state";
import { type Inputs, sameInputs } from "./same-inputs";

export type StateUpdate = Partial<AppState> | ((state: AppState) => AppState);

/**
 * The one container of application state. `set` is synchronous and re-entrant and notifies even when
 * nothing changed: a subscriber must not call it unconditionally, and must re-read the state after it.
 */
export class Store {
  private readonly listeners = new Set<() => void>();

  constructor(private state: AppState) {}

  get(): AppState {
    return this.state;
  }

  /** Merges a patch shallowly, or replaces the state by an updater's result; then calls every subscriber. */
  set(update: StateUpdate): void {
    this.state = typeof update === "function" ? update(this.state) : { ...this.state, ...update };
    this.notify();
  }

  /** For a change outside the state that the screen has to follow, such as the turning of a phone. */
  notify(): void {
    for (const listener of this.listeners) listener();
  }

  /** Returns the function that ends the subscription. */
  subscribe(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /**
   * Runs `action` after each coming change of a value that `select` lists. Values are compared by identity. `select` runs
   * after every change of the state, so it must be cheap. Returns the function that ends the watch.
   */
  watch(select: (state: AppState) => Inputs, action: (state: AppState) => void): () => void {
    let seen = select(this.state);
    return this.subscribe(() => {
      const values = select(this.state);
      if (sameInputs(seen, values)) return;
      // Noted first: an action that writes the store runs this listener again, which must not find the same change.
      seen = values;
      action(this.state);
    });
  }

  /** Runs `action` after the first coming change that leaves the state as `holds` asks, and never again. */
  once(holds: (state: AppState) => unknown, action: () => void): void {
    const stop = this.subscribe(() => {
      if (!holds(this.state)) return;
      stop();
      action();
    });
  }
}
