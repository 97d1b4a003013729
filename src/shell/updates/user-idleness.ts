import type { AppState } from "../../core/model/app-state";
import { hasActiveFileTransfers } from "../../core/model/files";
import { isIosDevice, isStandaloneDisplay } from "../../core/platform/device/device-traits";
import { isPageHidden } from "../../core/platform/tab-probes";
import { isStabilityHoldActive } from "../../core/platform/updates/stability-hold";
import { isCaptureBusy } from "../../files/recorders/capture/capture-arbiter";

const QUIET_MS = 3000;
const QUIET_WITH_DRAFT_MS = 12_000;

export interface ActivityProbes {
  getLastUserInputAt: () => number;
  hasPendingHistoryActivityForUpdate: () => boolean;
  hasPendingPreviewActivityForUpdate: () => boolean;
}

function hasWorkUnderWay({ fileTransfers, historyLoading }: AppState, probes: ActivityProbes): boolean {
  return (
    hasActiveFileTransfers(fileTransfers) ||
    fileTransfers.some(({ status }) => status === "offering") ||
    isCaptureBusy() ||
    Object.values(historyLoading).some(Boolean) ||
    probes.hasPendingHistoryActivityForUpdate() ||
    probes.hasPendingPreviewActivityForUpdate()
  );
}

/** Null for an element that takes no input. */
function enteredText(element: HTMLElement): string | null {
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) return element.value;
  return element.isContentEditable ? element.textContent : null;
}

function isFocusedFieldInUse(state: AppState, quietMs: number): boolean {
  const focused = document.activeElement;
  if (!(focused instanceof HTMLElement)) return false;
  const text = enteredText(focused);
  if (text === null) return false;
  if (focused.dataset.iosAssistant !== "composer") return true;
  if (state.editing || state.replyDraft || state.forwardDraft || state.chatSelection) return true;
  return text.trim() !== "" && (isIosDevice() || !isStandaloneDisplay() || quietMs < QUIET_WITH_DRAFT_MS);
}

/** Whether the page could restart now without interrupting the user or anything that cannot be resumed. */
export function isIdleForPwaUpdate(state: AppState, probes: ActivityProbes): boolean {
  const quietMs = Date.now() - probes.getLastUserInputAt();
  if (quietMs < QUIET_MS || state.modal || isPageHidden() || isStabilityHoldActive()) return false;
  return !hasWorkUnderWay(state, probes) && !isFocusedFieldInUse(state, quietMs);
}
