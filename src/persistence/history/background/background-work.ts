/*
 * Joins previews, warm-up and backfill around one shared core and passes each answer to all three.
 * Backfill consults the warm-up before it starts jobs, and the warm-up can schedule the backfill
 * in turn.
 */
import type { CatchUp } from "../engine/catch-up";
import type { EngineCore } from "../engine/engine-core";
import type { HistoryResult } from "../history-result";
import { createBackfill } from "./backfill";
import { createPreviewQueue } from "./preview-queue";
import { createWarmup } from "./warmup";

/** What is asked for and kept of the chats that are not open. Fetched once the app has started. */
export function createBackgroundWork(core: EngineCore, catchUp: CatchUp) {
  const previews = createPreviewQueue(core);
  // The arrow function delays the access to `backfill`, which is declared below; reading it here
  // directly would throw.
  const warmup = createWarmup(core, () => backfill.schedule());
  const backfill = createBackfill(core, catchUp, warmup);

  return {
    previews,
    scheduleWarmup: warmup.schedule,
    scheduleBackfill: (): void => backfill.schedule(),
    isBusy: (): boolean => warmup.isBusy() || backfill.isBusy(),
    onAnswer(answer: HistoryResult): void {
      previews.onAnswer(answer);
      warmup.onAnswer(answer.key);
      backfill.onAnswer(answer.key);
    },
    clear(): void {
      warmup.clear();
      backfill.clear();
    },
  };
}
