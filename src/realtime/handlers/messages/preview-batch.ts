import { createDebouncer } from "../../../core/async/debounce";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { asFlag } from "../../../core/readers";
import type { Store } from "../../../core/store";

const GATHERING_MS = 250;

/**
 * After a sign-in the last lines of all chats arrive, thousands perhaps, and each update draws the screen.
 * So previews that follow each other are gathered and applied together. Any other frame has them applied first:
 * it may edit or delete one of their messages.
 */
export function createPreviewBatch(store: Store, apply: (frames: GatewayMessage[]) => void) {
  let gathered: GatewayMessage[] = [];
  let userId: string | null = null;
  const timer = createDebouncer(applyGathered, GATHERING_MS);

  function applyGathered(): void {
    const frames = gathered;
    gathered = [];
    // The user may have logged out meanwhile.
    if (store.get().selfId === userId) apply(frames);
  }

  /** Answers whether the frame was a preview, which will be applied in a moment. */
  function take(frame: GatewayMessage): boolean {
    if (frame.type !== "history_result" || !asFlag(frame.preview)) {
      timer.flush();
      return false;
    }
    userId = store.get().selfId;
    gathered.push(frame);
    timer.scheduleOnce();
    return true;
  }

  return { take };
}
