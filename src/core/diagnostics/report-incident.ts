interface IncidentOptions {
  /** What counts as the same incident; by default the kind with the file, message, chat, mode and reason. */
  key?: string;
  /** How long repeats are dropped. */
  dedupeMs?: number;
}

/** Tells the server of a failure that support should see. Answers false for a repeat, and while signed out. */
export type ReportIncident = (kind: string, detail?: Record<string, unknown>, options?: IncidentOptions) => boolean;
