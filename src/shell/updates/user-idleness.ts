import { fieldValue } from "../../core/dom/fields/field-value";
import { SIGN_IN_FIELDS } from "../../core/dom/fields/sign-in-fields";
import type { AppState, PageName } from "../../core/model/app-state";
import { hasActiveFileTransfers } from "../../core/model/files";
import { coversApp } from "../../core/model/state/dialogs";
import { isIosDevice, isStandaloneDisplay } from "../../core/platform/device/device-traits";
import { isPageHidden } from "../../core/platform/tab-probes";
import { hasLiveWork } from "../../core/platform/updates/live-work";
import { isStabilityHoldActive } from "../../core/platform/updates/stability-hold";

const QUIET_MS = 3000;
const QUIET_WITH_DRAFT_MS = 12_000;

/** A reload would empty these pages. */
const FORM_PAGES: readonly PageName[] = ["group_create", "board_create"];

export interface ActivityProbes {
  getLastUserInputAt: () => number;
  hasWaitingShare: () => boolean;
  hasPendingHistoryActivityForUpdate: () => boolean;
  hasPendingPreviewActivityForUpdate: () => boolean;
}

/** Null for an element that takes no input. */
function enteredText(element: HTMLElement): string | null {
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) return element.value;
  return element.isContentEditable ? element.textContent : null;
}

function isFocusedFieldInUse(quietMs: number): boolean {
  const focused = document.activeElement;
  if (!(focused instanceof HTMLElement)) return false;
  const text = enteredText(focused);
  if (text === null) return false;
  if (focused.dataset.iosAssistant !== "composer") return true;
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

/** What a restart does not bring back, wherever the focus is. */
function hasUnfinishedWork({ page, replyDraft, forwardDraft, chatSelection }: AppState): boolean {
  const isChatBusy = Boolean(replyDraft || forwardDraft || chatSelection);
  return isChatBusy || FORM_PAGES.includes(page);
}

/** Nobody has begun to sign in, and no session is about to be resumed. */
function isSignInUntouched({ authMode, modal, authRememberedId }: AppState): boolean {
  // A menu or the viewer does not count: this page hides them, so nobody could close them.
  if (authMode === "auto" || (coversApp(modal) && modal?.kind !== "auth")) return false;
  return Object.values(SIGN_IN_FIELDS)
    .map(fieldValue)
    .every((value) => value === "" || value === authRememberedId);
}

/** Whether a restart would cost the user something: typing, a dialog or a call, a recording, a transfer. */
export function wouldInterruptUser(state: AppState, probes: ActivityProbes): boolean {
  const quietMs = Date.now() - probes.getLastUserInputAt();
  if (quietMs < QUIET_MS || probes.hasWaitingShare() || hasLiveWork() || isTransferring(state)) return true;
  if (!state.authed) return !isSignInUntouched(state);
  return state.modal !== null || hasUnfinishedWork(state) || isFocusedFieldInUse(quietMs);
}

export function isIdleForPwaUpdate(state: AppState, probes: ActivityProbes): boolean {
  if (isPageHidden() || isStabilityHoldActive()) return false;
  return !wouldInterruptUser(state, probes) && !isLoadingInBackground(state, probes);
}
