import type { EventRing } from "../event-ring";

/** What every hook of the monitor is given. */
export interface HookContext extends Pick<EventRing, "push" | "pushError"> {
  /** Aborted when the monitor is switched off; the hook then undoes itself. */
  signal: AbortSignal;
  logToHud: (text: string) => void;
  refreshPanel: () => void;
  requestReport: (reason: string) => void;
}
