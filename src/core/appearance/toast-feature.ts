/*
 * Shows one toast at a time and takes it away by timer or click. A message is tidied, its actions
 * are collected, and a plain copy of them goes to the store while the callbacks stay in `offered`.
 * A click finds its callback there by the button's id. Listeners are added only by
 * `installEventListeners`, so until that is called the buttons do nothing.
 */
import { createDebouncer } from "../async/debounce";
import { cutText } from "../bounded-text";
import { closestToTarget } from "../dom/event-target";
import { stopEvent } from "../dom/stop-event";
import { collapseWhitespace } from "../format/message-preview";
import type { Toast, ToastAction, ToastKind } from "../model/dialogs/toast";
import type { Store } from "../store";

const MAX_MESSAGE_LENGTH = 160;
const CUT_MESSAGE_LENGTH = 157;
const TOAST_MS = 3500;
const TOAST_WITH_ACTIONS_MS = 6500;

interface OfferedAction extends ToastAction {
  onClick?: () => void;
}

export interface ToastOptions extends Pick<Toast, "change"> {
  kind?: ToastKind;
  timeoutMs?: number;
  actions?: readonly OfferedAction[];
  /** Adds an undo button. */
  undo?: () => void;
}

export type ShowToast = (message: string, options?: ToastOptions) => void;

interface ToastFeatureOptions {
  store: Store;
  toastHost: HTMLElement;
}

/** Short notices, one at a time. The state holds what is shown; the buttons' callbacks stay here. */
export function createToastFeature({ store, toastHost }: ToastFeatureOptions) {
  // One timer serves all toasts, so scheduling for a new one drops the wait of the one it
  // replaces.
  const hiding = createDebouncer(clearToast);
  let offered: readonly OfferedAction[] = [];

  const showToast: ShowToast = (text, options = {}) => {
    const message = normalizeToastMessage(text);
    if (!message) return;

    const { kind = "info", timeoutMs = 0, change } = options;
    offered = collectActions(options);
    // The callbacks are left out here, so the state holds plain data.
    const actions = offered.map(({ id, label, primary = false }) => ({ id, label, primary }));
    const toast: Toast = { message, kind, actions, change };
    // The timer comes first: a subscriber may show the next toast from inside `set`.
    hiding.schedule(timeoutMs > 0 ? timeoutMs : defaultToastTimeoutMs(toast));
    store.set({ toast, status: message });
  };

  function clearToast(): void {
    hiding.cancel();
    offered = [];
    // Only the toast goes; `status` keeps its last message.
    store.set({ toast: null });
  }

  function onClick(event: Event): void {
    const button = closestToTarget(event, '[data-action="toast-action"]');
    if (!button) return;
    stopEvent(event);
    // Looked up before `clearToast`, which empties `offered`.
    const action = offered.find(({ id }) => id === button.getAttribute("data-toast-id"));
    // Cleared before the callback runs: the other way round, a toast shown by the callback would
    // vanish at once.
    clearToast();
    action?.onClick?.();
  }

  function installEventListeners(): void {
    toastHost.addEventListener("click", onClick);
    // Capturing, so it runs before the handlers of the elements below the document.
    document.addEventListener("click", onClick, true);
  }

  return { showToast, clearToast, installEventListeners };
}

export type ToastFeature = ReturnType<typeof createToastFeature>;

function normalizeToastMessage(text: string): string {
  const line = collapseWhitespace(text);
  return line.length <= MAX_MESSAGE_LENGTH ? line : `${cutText(line, CUT_MESSAGE_LENGTH).trimEnd()}…`;
}

function defaultToastTimeoutMs({ actions }: Toast): number {
  return actions.length > 0 ? TOAST_WITH_ACTIONS_MS : TOAST_MS;
}

function collectActions({ actions = [], undo }: ToastOptions): OfferedAction[] {
  const byId = new Map<string, OfferedAction>();
  for (const action of actions) {
    const id = action.id.trim();
    const label = action.label.trim();
    // The first action of an id wins, and one with a blank id or label is skipped.
    if (id && label && !byId.has(id)) byId.set(id, { ...action, id, label });
  }
  // Replaces an action that already has the id "undo", in that action's place; otherwise the
  // button comes last.
  if (undo) byId.set("undo", { id: "undo", label: "Отмена", onClick: undo });
  return [...byId.values()];
}
