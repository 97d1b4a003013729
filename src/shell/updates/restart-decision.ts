/** Whether the page restarts for an update. docs/updates.md tells the course of one, and what each build is called. */
import { isNewerBuild } from "../../core/platform/updates/build-id";

export interface RestartFacts {
  /** "manual" when the user has asked for the update. */
  mode: "manual" | "auto";
  isUserBusy: boolean;
  runningId: string;
  /** The build to move to. Empty when none is known. */
  targetId: string;
  /** Whether a new worker has taken over just now, or has been told to and still waits. */
  newWorker: "took over" | "waiting" | "none";
  /** Several restarts have not led to the target. */
  isOutOfReach?: boolean;
  /** The worker has failed to follow the server's release. */
  isWorkerStuck?: boolean;
  /** The server asks for a build that the page seems to run already, as far as the worker lets it see. */
  isWorkerInDoubt?: boolean;
}

/**
 * - "reload" starts the new worker's build, and "reload_active" that of a worker which has been in charge for a while.
 * - "force_latest" restarts past the worker, and "pwa_reset" removes it.
 * - "wait" and "backoff" leave the update for later. With "no_update" there is none.
 */
type RestartDecision = "reload" | "reload_active" | "force_latest" | "pwa_reset" | "wait" | "backoff" | "no_update";

export function decideRestart(facts: RestartFacts): RestartDecision {
  const { mode, newWorker, runningId, targetId } = facts;
  if (mode === "auto" && facts.isUserBusy) return "wait";
  if (newWorker !== "none") return newWorker === "waiting" ? "wait" : "reload";
  if (isNewerBuild(runningId, targetId)) return facts.isOutOfReach ? "backoff" : "reload_active";
  if (mode === "manual") return facts.isWorkerInDoubt ? "force_latest" : "no_update";
  return facts.isWorkerStuck ? "pwa_reset" : "wait";
}
