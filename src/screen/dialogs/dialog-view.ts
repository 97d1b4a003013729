import type { LazyModule } from "../../core/async/lazy-module";
import type { AppState } from "../../core/model/app-state";
import type { Surface } from "../focus-keeper";

/**
 * A drawn dialog. It is made once when the dialog opens and keeps its elements until it closes,
 * so typed text, caret and ticks outlive every render, and a reconnect too.
 */
export interface DialogView extends Surface {
  /** Called on every render while the dialog is open. */
  update?(state: AppState): void;
  /** Called when the dialog closes. */
  dispose?(): void;
}

export interface DialogRoute {
  /** The same view serves for as long as these values stay the same. */
  identity: readonly unknown[];
  /** Makes the view; null while its module is still to be loaded. */
  create: (() => DialogView) | null;
  /** For a dialog from a lazily loaded module. */
  lazy?: {
    module: Pick<LazyModule<unknown>, "want" | "startAfresh" | "hasFailed">;
    placeholder: (failed: boolean) => HTMLElement;
  };
}
