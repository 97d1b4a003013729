export interface RecordedMedia {
  chunks: Blob[];
  /** Empty when the browser does not tell. */
  type: string;
  durationMs: number;
}

export function canRecord(): boolean {
  return typeof MediaRecorder === "function";
}

function pickSupportedMime(types: readonly string[]): string | undefined {
  return types.find((type) => MediaRecorder.isTypeSupported?.(type));
}

/** Records the stream in one piece; null when the browser refuses. `onStopped` comes once, whatever ended it. */
export function startStreamRecording(
  stream: MediaStream,
  preferredTypes: readonly string[],
  onStopped: (media: RecordedMedia) => void,
) {
  const startedAt = Date.now();
  const chunks: Blob[] = [];
  const mimeType = pickSupportedMime(preferredTypes);
  let stoppedAt: number | null = null;
  let recorder: MediaRecorder;
  try {
    recorder = new MediaRecorder(stream, mimeType ? { mimeType } : {});
    recorder.start();
  } catch {
    return null;
  }

  const elapsedMs = () => Math.max(0, (stoppedAt ?? Date.now()) - startedAt);
  const report = () => {
    // A recorder that has stopped may have forgotten the type it chose; its data has not.
    const type = recorder.mimeType || mimeType || (chunks[0]?.type ?? "");
    onStopped({ chunks, type, durationMs: elapsedMs() });
  };
  recorder.addEventListener("dataavailable", ({ data }) => data.size > 0 && chunks.push(data));
  recorder.addEventListener("stop", report, { once: true });

  /** False when there was nothing left to stop. */
  function stop(): boolean {
    stoppedAt ??= Date.now();
    if (recorder.state === "inactive") return false;
    try {
      recorder.stop();
      return true;
    } catch {
      return false;
    }
  }

  return { stop, elapsedMs };
}

export type StreamRecording = NonNullable<ReturnType<typeof startStreamRecording>>;
