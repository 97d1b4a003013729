import { type Bridge, readBridge } from "./bridge-access";

/** Null outside the desktop shell. */
export function getDesktopBridge(): Bridge | null {
  return readBridge(globalThis, "tolviraDesktop");
}

export function getDesktopConfig(): Bridge {
  return readBridge(getDesktopBridge(), "config") ?? {};
}

/** Null also in a desktop shell that cannot update itself. */
export function getDesktopUpdatesBridge(): Bridge | null {
  return readBridge(getDesktopBridge(), "updates");
}
