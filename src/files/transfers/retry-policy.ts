import type { DeviceCaps } from "../../core/platform/device/device-caps";
import { asNumber } from "../../core/readers";

export interface RetryPolicy {
  maxRetries: number;
  baseDelayMs: number;
  maxDelayMs: number;
}

type DeviceClass = Pick<DeviceCaps, "slowNetwork" | "constrained">;

const POLICIES = {
  file_download_http: { maxRetries: 6, maxDelayMs: 8000, baseDelayMs: { slow: 900, constrained: 650, normal: 400 } },
  file_upload_http: { maxRetries: 4, maxDelayMs: 5000, baseDelayMs: { slow: 400, constrained: 400, normal: 400 } },
  file_not_found: { maxRetries: 6, maxDelayMs: 20_000, baseDelayMs: { slow: 1400, constrained: 1100, normal: 850 } },
};

const MIN_JITTER_RATIO = 0.15;
const MAX_JITTER_RATIO = 0.3;
const DATA_PLANE_ERRORS = [
  "upload_http_404",
  "upload_http_405",
  "upload_offset_conflict",
  "upload_offset_query_failed",
];

export function deviceClassOf(caps?: DeviceClass): "slow" | "constrained" | "normal" {
  if (caps?.slowNetwork) return "slow";
  return caps?.constrained ? "constrained" : "normal";
}

export function retryPolicyFor(kind: keyof typeof POLICIES, caps?: DeviceClass): RetryPolicy {
  const policy = POLICIES[kind];
  return { ...policy, baseDelayMs: policy.baseDelayMs[deviceClassOf(caps)] };
}

/** A capped exponential step with a random share on top, so that clients do not return all at once. */
export function retryDelayMs(attempt: number, policy: RetryPolicy, { retryAfterMs = 0 } = {}): number {
  const stepMs = Math.min(policy.maxDelayMs, policy.baseDelayMs * 2 ** attempt);
  const jitterRatio = MIN_JITTER_RATIO + Math.random() * (MAX_JITTER_RATIO - MIN_JITTER_RATIO);
  return Math.max(retryAfterMs, stepMs + Math.round(stepMs * jitterRatio));
}

/** Reads a Retry-After header, given in seconds or as a date. */
export function parseRetryAfterMs(value: string | null, now = Date.now()): number {
  const seconds = asNumber(value);
  const waitMs = seconds === null ? Date.parse(value ?? "") - now : Math.round(seconds * 1000);
  return Math.max(0, waitMs || 0);
}

export function isServerError(httpStatus: number | null): boolean {
  return httpStatus !== null && httpStatus >= 500 && httpStatus <= 599;
}

/** The two answers that come with a Retry-After header. */
export function isServerBusy(httpStatus: number): boolean {
  return httpStatus === 429 || httpStatus === 503;
}

/** Whether the HTTP endpoint itself seems broken, so that the upload is worth another try over the socket. */
export function isRetryableUploadError(code: string, httpStatus: number | null): boolean {
  return DATA_PLANE_ERRORS.includes(code) || isServerError(httpStatus);
}
