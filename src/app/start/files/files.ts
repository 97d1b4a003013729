/*
 * Gathers what the file runtime needs from the store, the layout and other features, and hands the
 * loader a function that imports the runtime and builds it from these options. The options are
 * collected at wiring time, while the import waits until the loader calls for it.
 */
import type { FileRuntimeOptions } from "../../../files/file-runtime";
import type { AppContext } from "../../app-context";
import { createFileRuntimeLoader } from "./file-runtime-loader";

/** Transfers, the device's file cache and previews. */
export function wireFiles(app: AppContext) {
  const { store, layout, deviceCaps, features, send, showToast, reportIncident } = app;
  const options: FileRuntimeOptions = {
    store,
    send,
    deviceCaps,
    showToast,
    reportIncident,
    chatHost: layout.chatHost,
    getBufferedAmount: features.gateway.getBufferedAmount,
    // Files use their own name here, apart from the "call" one that calls use on the same gateway.
    keepWhileHidden: (isNeeded) => features.gateway.keepWhileHidden("files", isNeeded),
    catchUp: features.historyFeature.catchUp,
    scheduleSaveFileTransfers: features.savers.scheduleSaveFileTransfers,
    flushSaveFileTransfers: features.savers.flushSaveFileTransfers,
    markChatAutoScroll: features.historyFeature.markChatAutoScroll,
  };
  const fetchRuntime = async () => (await import("../../../files/file-runtime")).createFileRuntime(options);
  return createFileRuntimeLoader(fetchRuntime);
}
