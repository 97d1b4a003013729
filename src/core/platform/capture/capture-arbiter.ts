// The page has one microphone and one camera, so at most one capture is prepared or running at a time.

import { createDebouncer } from "../../async/debounce";
import { sleep } from "../../async/sleep";
import { clamp } from "../../numbers";
import { getDesktopBridge } from "../shells/desktop-bridge";
import { isPageHidden } from "../tab-probes";
import { protectLiveWork } from "../updates/live-work";
import { isDeviceBusyError } from "./access-errors";

/** A desktop window is hidden by merely being covered, which should not cost a recording at once. */
const CAPTURE_HIDDEN_GRACE_MS = 45_000;
/** A system's permission prompt may hide the page, and its answer may come just before the page is back. */
const HIDDEN_START_GRACE_MS = 1000;
const DEFAULT_COOLDOWN_MS = 320;
const MIN_COOLDOWN_MS = 120;
const MAX_COOLDOWN_MS = 1200;

const BUSY_MESSAGES = {
  voice: "Сначала завершите запись голоса",
  video_note: "Сначала завершите запись видео",
};

export type CaptureKind = keyof typeof BUSY_MESSAGES;
type StopReason = "hidden" | "pagehide" | "manual";

export interface CaptureSession {
  id: number;
  kind: CaptureKind;
}

export interface AcquireOptions {
  retryCooldownMs?: number;
  /** Asked for in the second attempt, after the device was found busy. */
  fallbackConstraints?: MediaStreamConstraints;
}

interface ActiveCapture {
  owner: CaptureSession;
  stream: MediaStream;
  onStop: (reason: StopReason) => void;
}

const trackedStreams = new Set<MediaStream>();
let lastSessionId = 0;
let pending: CaptureSession | null = null;
let active: ActiveCapture | null = null;
let lastReleaseAt = 0;
const hiddenStop = createDebouncer(() => stopActiveCapture("hidden"));

function trackStream(stream: MediaStream): MediaStream {
  if (trackedStreams.has(stream)) return stream;
  trackedStreams.add(stream);
  const tracks = stream.getTracks();
  const forgetWhenEnded = () => tracks.every((track) => track.readyState === "ended") && trackedStreams.delete(stream);
  for (const track of tracks) track.addEventListener("ended", forgetWhenEnded);
  return stream;
}

function stopStream(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
  trackedStreams.delete(stream);
  lastReleaseAt = Date.now();
}

function stopActiveCapture(reason: StopReason): void {
  hiddenStop.cancel();
  if (!active) return;
  const { onStop, stream } = active;
  active = null;
  onStop(reason);
  stopStream(stream);
}

function stopAllStreams(): void {
  stopActiveCapture("manual");
  trackedStreams.forEach(stopStream);
}

function onPageLeft(): void {
  stopActiveCapture("pagehide");
}

function stopIfHidden(browserGraceMs: number): void {
  hiddenStop.cancel();
  if (!isPageHidden()) return;
  const graceMs = getDesktopBridge() ? CAPTURE_HIDDEN_GRACE_MS : browserGraceMs;
  if (graceMs > 0) hiddenStop.schedule(graceMs);
  else hiddenStop.runNow();
}

function onVisibilityChange(): void {
  stopIfHidden(0);
}

/** Adding a listener that is already there changes nothing, so this may run for every session. */
function installPageGuards(): void {
  protectLiveWork(isCaptureBusy);
  window.addEventListener("pagehide", onPageLeft, true);
  window.addEventListener("beforeunload", onPageLeft, true);
  document.addEventListener("visibilitychange", onVisibilityChange, true);
}

/** Whether the devices are reserved or in use: by this session or, without one, by anybody. */
export function isCaptureBusy(session?: CaptureSession): boolean {
  const holder = active?.owner ?? pending;
  return session ? holder === session : holder !== null;
}

export function captureBusyMessage(): string {
  const holder = active?.owner ?? pending;
  return holder ? BUSY_MESSAGES[holder.kind] : "Сначала завершите текущую запись";
}

/** Reserves the devices; null when somebody else has them. */
export function beginCaptureSession(kind: CaptureKind): CaptureSession | null {
  installPageGuards();
  if (isCaptureBusy()) return null;
  pending = { id: ++lastSessionId, kind };
  return pending;
}

/** `onStop` tells the owner that the capture was taken away. A session that lost its turn has its stream stopped. */
export function activateCaptureSession(
  session: CaptureSession,
  stream: MediaStream,
  onStop: ActiveCapture["onStop"],
): boolean {
  if (pending !== session) {
    stopStream(stream);
    return false;
  }
  pending = null;
  active = { owner: session, stream: trackStream(stream), onStop };
  // The page may have been hidden while the devices were opening, when there was nothing to stop yet.
  stopIfHidden(HIDDEN_START_GRACE_MS);
  return true;
}

function cancelPendingCapture(session: CaptureSession): void {
  if (pending === session) pending = null;
}

/** Gives up whatever the session holds, be it the reservation or the stream. */
export function endCaptureSession(session: CaptureSession): void {
  cancelPendingCapture(session);
  if (active?.owner !== session) return;
  stopStream(active.stream);
  active = null;
}

export function releaseAllCaptures(): void {
  stopAllStreams();
  pending = null;
}

export function canCapture(): boolean {
  return typeof navigator.mediaDevices?.getUserMedia === "function";
}

/** A session that was given up during a wait must not turn the devices on, or prompt for them. */
async function requestStream(session: CaptureSession, constraints: MediaStreamConstraints): Promise<MediaStream> {
  if (pending !== session) throw new Error("capture_session_not_pending");
  if (!canCapture()) throw new Error("media_devices_unavailable");
  return trackStream(await navigator.mediaDevices.getUserMedia(constraints));
}

/** Drivers need a moment after a release, so the request waits for it, and tries once more when a device is busy. */
export async function acquireCaptureStream(
  session: CaptureSession,
  constraints: MediaStreamConstraints,
  { retryCooldownMs = DEFAULT_COOLDOWN_MS, fallbackConstraints = constraints }: AcquireOptions,
): Promise<MediaStream> {
  const cooldownMs = clamp(Math.trunc(retryCooldownMs), MIN_COOLDOWN_MS, MAX_COOLDOWN_MS);
  const remainingMs = Math.min(cooldownMs, lastReleaseAt + cooldownMs - Date.now());
  if (remainingMs > 0) await sleep(remainingMs);
  try {
    return await requestStream(session, constraints);
  } catch (error) {
    // A session that was given up meanwhile must not take the devices from its successor.
    if (!isDeviceBusyError(error) || pending !== session) throw error;
  }
  stopAllStreams();
  await sleep(cooldownMs);
  return requestStream(session, fallbackConstraints);
}
