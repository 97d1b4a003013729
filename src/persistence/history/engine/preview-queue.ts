/*
 * Collects chat keys in a set and works through them in timed batches. Each key is checked again
 * just before sending, so a chat that gained messages or was loaded while it waited costs no
 * request.
 */
import { createDebouncer } from "../../../core/async/debounce";
import { createSpacing } from "../../../core/async/spacing";
import { type ChatTarget, conversationKey } from "../../../core/model/chat-target";
import { isSignedInAndConnected } from "../../../core/model/state/account/online";
import type { EngineCore } from "./engine-core";

const DRAIN_DELAY_MS = 120;
const CHATS_PER_DRAIN = 20;
const PREVIEW_GAP_MS = 300_000;

/** Asks for the one newest message of chats that have nothing to show in the sidebar. */
export function createPreviewQueue({ store, limits, marks, budgets, sendRequest }: EngineCore) {
  const queue = new Set<string>();
  const spacing = createSpacing(PREVIEW_GAP_MS);
  const drainTimer = createDebouncer(drain, DRAIN_DELAY_MS);

  function requestPreview(key: string): void {
    const { historyLoaded, conversations } = store.get();
    // The mark set below blocks a second request for the chat while it stands; nothing here
    // removes it.
    if (marks.preview.has(key) || historyLoaded[key] || conversations[key]?.length) return;
    if (!spacing.pass(key) || !budgets.pass(key, "preview", limits.backgroundBudgetMs)) return;
    marks.preview.add(key);
    sendRequest(key, { before_id: 0, limit: 1, preview: true });
  }

  function drain(): void {
    // Without a signed-in connection the waiting keys are dropped, not kept for later, so such
    // chats must be enqueued again.
    if (!isSignedInAndConnected(store.get())) queue.clear();
    for (const key of [...queue].slice(0, CHATS_PER_DRAIN)) {
      queue.delete(key);
      requestPreview(key);
    }
    // With 45 chats waiting, three runs take 20, 20 and 5.
    if (queue.size > 0) drainTimer.schedule();
  }

  function enqueue(target: ChatTarget): void {
    queue.add(conversationKey(target));
    drainTimer.scheduleOnce();
  }

  // Leaves the spacing times alone; those go only through `forgetTimes`.
  function clear(): void {
    queue.clear();
    drainTimer.cancel();
  }

  return { enqueue, clear, forgetTimes: spacing.clear };
}
