import { vi } from "vitest";

class FakeTrack extends EventTarget {
  readyState = "live";

  constructor(readonly kind: string) {
    super();
  }

  stop(): void {
    this.readyState = "ended";
  }
}

/** A camera, a microphone and a media recorder, on the fake clock. */
export function fakeCapture() {
  const tracks: FakeTrack[] = [];
  const recorder = { noticeDelayMs: 0 };

  const getUserMedia = vi.fn(async ({ video }: MediaStreamConstraints) => {
    const own = (video ? ["audio", "video"] : ["audio"]).map((kind) => new FakeTrack(kind));
    tracks.push(...own);
    // Audio comes first in `own`, so `slice(1)` leaves the video track, or nothing when only sound
    // was asked for.
    return Object.assign(new MediaStream(), { getTracks: () => own, getVideoTracks: () => own.slice(1) });
  });

  class FakeMediaRecorder extends EventTarget {
    static isTypeSupported = (type: string) => type.includes("webm");
    readonly mimeType: string;
    state = "inactive";

    constructor(_: MediaStream, { mimeType = "" }: MediaRecorderOptions) {
      super();
      this.mimeType = mimeType;
    }

    start(): void {
      this.state = "recording";
    }

    stop(): void {
      this.state = "inactive";
      // The state is inactive at once, but the data and then the stop event follow later. The
      // delay is read here, so a test may still change it during a recording.
      setTimeout(() => {
        this.dispatchEvent(Object.assign(new Event("dataavailable"), { data: new Blob(["sound"]) }));
        this.dispatchEvent(new Event("stop"));
      }, recorder.noticeDelayMs);
    }
  }

  vi.useFakeTimers();
  vi.stubGlobal("isSecureContext", true);
  vi.stubGlobal("MediaRecorder", FakeMediaRecorder);
  vi.stubGlobal("navigator", { mediaDevices: { getUserMedia } });
  return { getUserMedia, recorder, liveTracks: () => tracks.filter((track) => track.readyState === "live") };
}
