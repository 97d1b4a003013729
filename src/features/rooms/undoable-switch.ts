import type { ShowToast } from "../../core/appearance/toast-feature";
import { requireSent } from "../../core/guards";
import type { ToastKind } from "../../core/model/dialogs/toast";
import type { NowOrNeverFrame } from "../../core/model/frames/frame-traits";
import type { Send } from "../../core/model/frames/gateway-message";
import type { Store } from "../../core/store";

interface SwitchServices {
  store: Store;
  send: Send;
  showToast: ShowToast;
}

interface Switch {
  /** True restricts (blocks, mutes, forbids), which is shown as a warning unless `kind` says otherwise. */
  value: boolean;
  frameFor: (value: boolean) => NowOrNeverFrame;
  message: string;
  kind?: ToastKind;
}

/** Asks the server to flip a switch and offers the way back. The state follows the server's answer. */
export function sendUndoableSwitch(
  { store, send, showToast }: SwitchServices,
  { value, frameFor, message, kind = value ? "warn" : "info" }: Switch,
): void {
  if (!requireSent(store, send, frameFor(value))) return;
  showToast(message, { kind, undo: () => requireSent(store, send, frameFor(!value)) });
}
