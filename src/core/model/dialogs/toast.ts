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
}
