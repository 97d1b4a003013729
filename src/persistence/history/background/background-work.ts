import type { CatchUp } from "../engine/catch-up";
import type { EngineCore } from "../engine/engine-core";
import { createBackfill } from "./backfill";
import { createWarmup } from "./warmup";

/** What the tab that owns the connection does for the chats that are not open. Loaded after sign-in. */
export function createBackgroundWork(core: EngineCore, catchUp: CatchUp) {
  const warmup = createWarmup(core, () => backfill.schedule());
  const backfill = createBackfill(core, catchUp, warmup);

  return {
    scheduleWarmup: warmup.schedule,
    scheduleBackfill: (): void => backfill.schedule(),
    isBusy: (): boolean => warmup.isBusy() || backfill.isBusy(),
    onAnswer(key: string): void {
      warmup.onAnswer(key);
      backfill.onAnswer(key);
    },
    clear(): void {
      warmup.clear();
      backfill.clear();
    },
  };
}
