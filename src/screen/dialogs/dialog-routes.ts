/*
 * Decides for a modal state how its dialog is drawn: the identity under which its view is kept,
 * how the view is made, and what stands in its place while code loads. The confirm dialog and the
 * context menu are built from code at hand; the other dialogs go through `lazyRoute`. The dialog
 * router asks for routes anew on every render, so a route only describes the view, and the
 * building waits until `create` is called.
 */
import { type LazyModule, lazyModule } from "../../core/async/lazy-module";
import type { AppActions } from "../../core/model/app-actions";
import type { AppState } from "../../core/model/app-state";
import type { ContextMenuPayload } from "../../core/model/dialogs/context-menu";
import { forwardDraftsSignature } from "../../core/model/dialogs/forward-drafts";
import type { ModalOf, ModalState } from "../../core/model/dialogs/modal-state";
import { isCoarsePointerUi } from "../../core/platform/device/device-traits";
import { renderConfirmModal } from "./confirm-dialog";
import { renderCallPlaceholder, renderDialogPlaceholder } from "./dialog-placeholders";
import type { DialogRoute, DialogView } from "./dialog-view";
import { contextMenuSignature, renderContextMenu } from "./menu/context-menu";
import { SECONDARY_TITLES, type SecondaryModal, secondaryModalIdentity } from "./secondary/secondary-kinds";

const forwardPicker = lazyModule(() => import("./forward/forward-picker"));
const fileViewer = lazyModule(() => import("../../files/viewer/dialog/viewer-dialog"));
const callDialog = lazyModule(() => import("./call-dialog"));
const secondaryDialogs = lazyModule(() => import("./secondary/secondary-dialogs"));

/** Fetches the dialogs ahead of their first use. By then a new release may have taken their code off the server. */
export function preloadDialogs(): void {
  for (const module of [forwardPicker, fileViewer, callDialog, secondaryDialogs]) module.preload();
}

/** The route of a dialog whose code is fetched on first use. */
export function lazyRoute<Module>(
  module: LazyModule<Module>,
  identity: readonly unknown[],
  create: (loaded: Module) => DialogView,
  placeholder: (failed: boolean) => HTMLElement,
): DialogRoute {
  // Before the module has loaded, `create` is empty, so the router shows the placeholder and asks
  // for the module. The redraw that follows comes through here again, now with `loaded` at hand.
  const loaded = module.peek();
  return { identity, create: loaded && (() => create(loaded)), lazy: { module, placeholder } };
}

function contextMenuRoute(payload: ContextMenuPayload, actions: AppActions): DialogRoute {
  // Read once per route and handed to both the signature and the menu, so that the two agree on
  // the layout.
  const sheet = isCoarsePointerUi();
  return {
    identity: [contextMenuSignature(payload, sheet)],
    create: () =>
      renderContextMenu(payload, sheet, { onClose: actions.onCloseModal, onSelect: actions.onContextMenuAction }),
  };
}

function forwardRoute(state: AppState, modal: ModalOf<"forward_select">, actions: AppActions): DialogRoute {
  const line = (failed: boolean) => (failed ? "Не удалось загрузить окно пересылки" : "Загрузка окна пересылки…");
  // The app state is no part of the identity, so a change in it does not remake the picker. The
  // picker is built from the state of the first render that finds its module loaded.
  return lazyRoute(
    forwardPicker,
    [forwardDraftsSignature(modal)],
    ({ renderForwardSelectModal }) => renderForwardSelectModal(state, modal, actions),
    (failed) => renderDialogPlaceholder("Переслать", line(failed), actions.onCloseModal, "modal-forward"),
  );
}

function viewerRoute(state: AppState, modal: ModalOf<"file_viewer">, actions: AppActions): DialogRoute {
  const line = (failed: boolean) => (failed ? "Не удалось загрузить просмотр файла" : "Загрузка файла…");
  return lazyRoute(
    fileViewer,
    [modal],
    ({ renderFileViewerHeavyModal }) => renderFileViewerHeavyModal(state, modal, actions),
    (failed) => renderDialogPlaceholder("Файл", line(failed), actions.onCloseModal, "modal-viewer modal-deferred"),
  );
}

function secondaryRoute(modal: SecondaryModal, actions: AppActions): DialogRoute {
  const line = (failed: boolean) => (failed ? "Не удалось загрузить окно" : "Загрузка окна…");
  // The titles come from a module that is imported at once, so the placeholder can name a window
  // whose code has not arrived.
  return lazyRoute(
    secondaryDialogs,
    secondaryModalIdentity(modal),
    ({ renderSecondaryModal }) => renderSecondaryModal(modal, actions),
    (failed) => renderDialogPlaceholder(SECONDARY_TITLES[modal.kind], line(failed), actions.onCloseModal),
  );
}

/** One window serves one call; a call that is still being created has no id to go by. */
function callModalKey({ callId, mode, room, to, from }: ModalOf<"call">): string {
  // Without an id, mode "audio", no room, to "7" and from "3" give "call:pending:audio:7:3". Once
  // the call has the id "42", the key is "call:42", and that is a new identity.
  return callId ? `call:${callId}` : `call:pending:${mode}:${room || to}:${from}`;
}

/** How the dialog is drawn; null for the full screens, which are not dialogs of this router. */
export function routeDialog(modal: ModalState, state: AppState, actions: AppActions): DialogRoute | null {
  // There is no default on purpose of the type check: under strict settings, a new modal kind
  // without a case here leaves a path with no return and does not compile.
  switch (modal.kind) {
    case "confirm":
      // The whole modal is the identity, because the view has no `update` that could take up a
      // changed text or tone.
      return {
        identity: [modal],
        create: () => renderConfirmModal(modal, { onConfirm: actions.onConfirmModal, onCancel: actions.onCloseModal }),
      };
    case "context_menu":
      return contextMenuRoute(modal.payload, actions);
    case "forward_select":
      return forwardRoute(state, modal, actions);
    case "reactions":
    case "send_schedule":
    case "members_add":
    case "members_remove":
    case "rename":
    case "file_send":
    case "invite_user":
    case "action":
      return secondaryRoute(modal, actions);

    case "file_viewer":
      return viewerRoute(state, modal, actions);

    case "call":
      // The call window is made without the modal; it gets the call's data through `update` on
      // each render.
      return lazyRoute(
        callDialog,
        [callModalKey(modal)],
        ({ renderCallDialog }) => renderCallDialog(actions),
        (failed) => renderCallPlaceholder(failed, actions.onCloseModal),
      );

    // The router leaves out dialogs with a null route, so no view is kept for them.
    case "welcome":
    case "logout":
    case "update":
    case "auth":
      return null;
  }
}
