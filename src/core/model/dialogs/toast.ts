import type { ChangeFrame } from "../frames/frame-traits";

export type ToastKind = "info" | "success" | "warn" | "error";

export interface ToastAction {
  id: string;
  label: string;
  primary?: boolean;
}

export interface Toast {
  message: string;
  kind: ToastKind;
  actions: ToastAction[];
  /** The request that the toast reports as done. If the server refuses it, the toast ends. */
  change?: ChangeFrame;
}
