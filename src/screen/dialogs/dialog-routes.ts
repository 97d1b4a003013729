import type { LazyModule } from "../../core/async/lazy-module";
import type { AppActions } from "../../core/model/app-actions";
import type { AppState } from "../../core/model/app-state";
import type { ContextMenuPayload } from "../../core/model/dialogs/context-menu";
import { isCoarsePointerUi } from "../../core/platform/device/device-traits";
import { renderConfirmModal } from "./confirm-dialog";
import type { DialogRoute, DialogView } from "./dialog-view";
import { contextMenuSignature, renderContextMenu } from "./menu/context-menu";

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

function contextMenuRoute(payload: ContextMenuPayload, actions: AppActions): DialogRoute {
  const sheet = isCoarsePointerUi();
  return {
    identity: [contextMenuSignature(payload, sheet)],
    create: () =>
      renderContextMenu(payload, sheet, { onClose: actions.onCloseModal, onSelect: actions.onContextMenuAction }),
  };
}

const unwired = (_dialog: string) => null;

/** How the open dialog is drawn; null for the full screens, which are not dialogs of this router. */
export function routeDialog({ modal }: AppState, actions: AppActions): DialogRoute | null {
  switch (modal?.kind) {
    case "confirm":
      return {
        identity: [modal],
        create: () => renderConfirmModal(modal, { onConfirm: actions.onConfirmModal, onCancel: actions.onCloseModal }),
      };
    case "context_menu":
      return contextMenuRoute(modal.payload, actions);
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
