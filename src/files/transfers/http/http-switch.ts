import { pushDebugEvent } from "../../../core/diagnostics/debug-events";

/**
 * Remembers that files cannot travel over HTTP. HTTP is switched off when a transfer has failed over HTTP and then
 * succeeded through the socket. From then on all files take the socket, until the page is reloaded.
 */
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
