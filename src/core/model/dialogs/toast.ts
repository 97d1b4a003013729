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
  /** The request that the notice tells as done. It ends if the server refuses that. */
  change?: ChangeFrame;
}
