import { deviceStorage } from "../../core/platform/storage";
import { asTextList } from "../../core/readers";

const LOG_KEY = "tolvira_pwa_update_log_v1";
const LOG_LENGTH = 24;

/** Kept on the device, because what explains a reload has to outlive it. */
export function appendPwaUpdateLog(event: string, detail = ""): void {
  const line = [new Date().toISOString(), event, detail].filter(Boolean).join(" ");
  deviceStorage.setJson(LOG_KEY, [...asTextList(deviceStorage.getJson(LOG_KEY)), line].slice(-LOG_LENGTH));
}
