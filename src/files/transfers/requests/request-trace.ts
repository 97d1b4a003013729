/** Records a diagnostic event of the request queue, together with the queue's counts. */
export type TraceRequest = (event: `file.get.${string}`, detail?: Record<string, unknown>) => void;
