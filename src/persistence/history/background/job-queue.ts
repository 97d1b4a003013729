import { createKeyedTimers } from "../../../core/async/keyed-timers";
import type { AppState } from "../../../core/model/app-state";
import { dmKey, roomKey } from "../../../core/model/chat-target";
import { getSelectedChatKeyAllowingMenu } from "../../../core/model/state/selected-chat";

/** The chats worth preparing, the likeliest first. */
function candidateKeys({ topPeers, friends, groups, boards }: AppState): string[] {
  const people = topPeers.length > 0 ? topPeers : friends;
  return [...people.map(({ id }) => dmKey(id)), ...[...groups, ...boards].map(({ id }) => roomKey(id))];
}

/** Background work waits for the user: while another page or a dialog is shown, and while the open chat loads. */
export function isBackgroundWelcome(state: AppState): boolean {
  if (!state.netLeader || !state.selfId || state.page !== "main") return false;
  if (!state.selected) return state.modal === null || state.modal.kind === "context_menu";
  const key = getSelectedChatKeyAllowingMenu(state);
  return Boolean(state.historyLoaded[key]) && !state.historyLoading[key];
}

interface JobQueueOptions {
  maxQueued: number;
  maxRunning: number;
  jobTimeoutMs: number;
  isEligible: (key: string) => boolean;
  run: (key: string) => void;
  onJobTimeout: (key: string) => void;
}

/** Chats that wait for one kind of job, and those whose job runs. An empty queue refills from the user's chats. */
export function createJobQueue({
  maxQueued,
  maxRunning,
  jobTimeoutMs,
  isEligible,
  run,
  onJobTimeout,
}: JobQueueOptions) {
  let queue: string[] = [];
  const running = createKeyedTimers(jobTimeoutMs);
  const mayStart = (key: string) => !running.has(key) && isEligible(key);

  function startJobs(state: AppState): void {
    if (queue.length === 0) queue = [...new Set(candidateKeys(state))].filter(mayStart).slice(0, maxQueued);
    while (running.count() < maxRunning) {
      const key = queue.shift();
      if (!key) return;
      if (!mayStart(key)) continue;
      running.start(key, () => onJobTimeout(key));
      run(key);
    }
  }

  function clear(): void {
    queue = [];
    running.stopAll();
  }

  return {
    startJobs,
    clear,
    isRunning: running.has,
    /** Answers whether the chat's job was running. */
    endJob: running.stop,
    hasQueued: () => queue.length > 0,
    isBusy: () => queue.length > 0 || running.count() > 0,
  };
}
