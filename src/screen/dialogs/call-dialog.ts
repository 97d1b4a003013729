import type { AppActions } from "../../core/model/app-actions";
import { openUrlInNewTab } from "../../core/platform/network/open-url";
import { createCallModal } from "../../features/calls/window/call-modal";
import type { DialogView } from "./dialog-view";

export function renderCallDialog(actions: AppActions): DialogView {
  const { root, update, destroy } = createCallModal({
    onHangup: actions.onCallEnd,
    onAccept: actions.onCallAccept,
    onDecline: actions.onCallDecline,
    onOpenExternal: openUrlInNewTab,
  });
  return {
    root,
    update(state) {
      if (state.modal?.kind === "call") update(state, state.modal);
    },
    // Not a button: a call may come in mid-sentence, and the next space must not answer it.
    focus: () => root.focus(),
    dispose: destroy,
  };
}
