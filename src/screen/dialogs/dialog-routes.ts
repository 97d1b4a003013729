import type { LazyModule } from "../../core/async/lazy-module";
import type { AppActions } from "../../core/model/app-actions";
import type { AppState } from "../../core/model/app-state";
import type { DialogRoute, DialogView } from "./dialog-view";

/** The route of a dialog whose code is fetched on first use. */
export function lazyRoute<Module>(
  module: LazyModule<Module>,
  identity: readonly unknown[],
  create: (loaded: Module) => DialogView,
  placeholder: (failed: boolean) => HTMLElement,
): DialogRoute {
  const loaded = module.peek();
  return { identity, create: loaded && (() => create(loaded)), lazy: { load: module.load, placeholder } };
}

const unwired = (_dialog: string) => null;

/** How the open dialog is drawn; null for the full screens, which are not dialogs of this router. */
export function routeDialog({ modal }: AppState, _actions: AppActions): DialogRoute | null {
  switch (modal?.kind) {
    case "confirm":
      return unwired("confirm");
    case "context_menu":
      return unwired("context_menu");
    case "forward_select":
      return unwired("forward_select");
    case "reactions":
    case "send_schedule":
    case "members_add":
    case "members_remove":
    case "rename":
    case "file_send":
    case "invite_user":
    case "action":
      return unwired("secondary dialogs");

    case "file_viewer":
      return unwired("file_viewer");

    case "call":
      return unwired("call");

    case "welcome":
    case "logout":
    case "update":
    case "auth":
    case undefined:
      return null;
  }
}
