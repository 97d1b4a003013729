import { pushDebugEvent } from "../../../core/diagnostics/debug-events";

/** Once HTTP has failed a transfer, files travel through the socket for the rest of the page's life. */
export function createFileHttpSwitch() {
  let disabled = false;

  function disableFileHttp(reason: string): void {
    if (disabled) return;
    disabled = true;
    console.warn("[files] HTTP data-plane disabled:", reason);
    pushDebugEvent("file.http.disabled", { reason: reason.trim() || "unknown" });
  }

  return { disableFileHttp, isFileHttpDisabled: () => disabled };
}
