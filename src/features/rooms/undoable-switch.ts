import type { ShowToast } from "../../core/appearance/toast-feature";
import { requireSent } from "../../core/guards";
import type { ToastKind } from "../../core/model/dialogs/toast";
import type { ChangeFrame } from "../../core/model/frames/frame-traits";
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
  frameFor: (value: boolean) => ChangeFrame;
  message: string;
  kind?: ToastKind;
}

/** Asks the server to flip a switch and offers the way back. The state follows the server's answer. */
export function sendUndoableSwitch(
  { store, send, showToast }: SwitchServices,
  { value, frameFor, message, kind = value ? "warn" : "info" }: Switch,
): void {
  const change = frameFor(value);
  if (!requireSent(store, send, change)) return;
  // Without a connection too, or the first request, if it is lost, would be repeated after the next sign-in.
  showToast(message, { kind, change, undo: () => send(frameFor(!value)) });
}
