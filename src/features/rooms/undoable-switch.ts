import type { ShowToast } from "../../core/appearance/toast-feature";
import { requireSent } from "../../core/guards";
import type { AppState } from "../../core/model/app-state";
import type { ToastKind } from "../../core/model/dialogs/toast";
import type { Send } from "../../core/model/frames/gateway-message";
import type { NowOrNeverFrame } from "../../core/model/frames/now-or-never";
import { reportOutcome } from "../../core/report-outcome";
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
  isOn: (state: AppState) => boolean;
  message: string;
  kind?: ToastKind;
}

/** Asks the server to flip a switch. Once it has, the user is told, and offered the way back. */
export function sendUndoableSwitch(services: SwitchServices, change: Switch): void {
  const { store, send, showToast } = services;
  const { value, frameFor, isOn, message, kind = value ? "warn" : "info" } = change;
  if (!requireSent(store, send, frameFor(value))) return;
  const undo = () => requireSent(store, send, frameFor(!value));
  reportOutcome(services, {
    isDone: (state) => isOn(state) === value,
    onDone: () => showToast(message, { kind, undo }),
    retry: () => sendUndoableSwitch(services, change),
  });
}
