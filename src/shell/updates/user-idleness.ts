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

function isTransferring({ fileTransfers }: AppState): boolean {
  return hasActiveFileTransfers(fileTransfers) || fileTransfers.some(({ status }) => status === "offering");
}

function isLoadingInBackground({ historyLoading }: AppState, probes: ActivityProbes): boolean {
  return (
    Object.values(historyLoading).some(Boolean) ||
    probes.hasPendingHistoryActivityForUpdate() ||
    probes.hasPendingPreviewActivityForUpdate()
  );
}

/** Whether a restart would cost the user something: typing, a dialog or a call, a recording, a transfer. */
export function wouldInterruptUser(state: AppState, probes: ActivityProbes): boolean {
  const quietMs = Date.now() - probes.getLastUserInputAt();
  if (quietMs < QUIET_MS || state.modal) return true;
  return isCaptureBusy() || isTransferring(state) || isFocusedFieldInUse(state, quietMs);
}

export function isIdleForPwaUpdate(state: AppState, probes: ActivityProbes): boolean {
  if (isPageHidden() || isStabilityHoldActive()) return false;
  return !wouldInterruptUser(state, probes) && !isLoadingInBackground(state, probes);
}
