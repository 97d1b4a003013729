// The desktop shell knows the operating system's permissions, so it is asked before the browser.

import { asFlag, asOneOf, asRecord, asText } from "../../readers";
import { askBridge, bridgeOffers, readBridge } from "../shells/bridge-access";
import { getDesktopBridge } from "../shells/desktop-bridge";

/**
 * The order counts: an empty request asks for the camera first, and the first denied kind is the
 * one reported as blocked.
 */
const PERMISSION_KINDS = ["camera", "microphone"] as const;
const RAW_STATUSES = ["not-determined", "granted", "denied", "restricted"] as const;

export type MediaPermissionKind = (typeof PERMISSION_KINDS)[number];
/** Null when nobody can tell. */
export type MediaPermissionState = PermissionState | null;
type RawStatus = (typeof RAW_STATUSES)[number] | "unknown";

/**
 * Both "denied" and "restricted" block the device, so callers see one state; rawStatuses keeps the
 * difference.
 */
const STATE_BY_STATUS: Record<RawStatus, MediaPermissionState> = {
  "not-determined": "prompt",
  granted: "granted",
  denied: "denied",
  restricted: "denied",
  unknown: null,
};

export interface MediaPermissionResult {
  /**
   * False as soon as one requested kind is denied, even if the shell itself answered ok.
   */
  ok: boolean;
  camera: MediaPermissionState;
  microphone: MediaPermissionState;
  rawStatuses: Partial<Record<MediaPermissionKind, RawStatus>>;
  /** The shell has just put the question to the user. */
  requested: boolean;
  /**
   * The first denied kind in the order asked, so with both denied after asking for microphone and
   * camera it is the microphone.
   */
  blockedKind: MediaPermissionKind | null;
  canOpenSettings: boolean;
  reason?: string;
}

function permissionsBridge() {
  return readBridge(getDesktopBridge(), "mediaPermissions");
}

function readPermission(answer: unknown, kind: MediaPermissionKind) {
  // The shell's answer is read as permissions[kind], one entry for each kind. A status outside
  // RAW_STATUSES becomes "unknown" and so a null state.
  const entry = asRecord(asRecord(asRecord(answer).permissions)[kind]);
  const status: RawStatus = asOneOf(asText(entry.status).toLowerCase(), RAW_STATUSES) ?? "unknown";
  return {
    kind,
    status,
    state: STATE_BY_STATUS[status],
    requested: asFlag(entry.requested),
    reason: asText(entry.reason),
  };
}

function buildMediaPermissionResult(answer: unknown, kinds: readonly MediaPermissionKind[]): MediaPermissionResult {
  const entries = kinds.map((kind) => readPermission(answer, kind));
  // A kind that was not asked about stays null instead of passing for denied.
  const stateOf = (kind: MediaPermissionKind) => entries.find((entry) => entry.kind === kind)?.state ?? null;
  const blockedKind = entries.find(({ state }) => state === "denied")?.kind ?? null;
  // The reason for the whole answer goes first; otherwise the first kind that has one supplies it.
  const reason = asText(asRecord(answer).reason) || entries.find((entry) => entry.reason)?.reason;
  return {
    ok: asFlag(asRecord(answer).ok) && blockedKind === null,
    camera: stateOf("camera"),
    microphone: stateOf("microphone"),
    rawStatuses: Object.fromEntries(entries.map(({ kind, status }) => [kind, status])),
    requested: entries.some(({ requested }) => requested),
    blockedKind,
    canOpenSettings: blockedKind !== null,
    ...(reason && { reason }),
  };
}

/**
 * Stands in when the shell gave no answer: the kinds asked for count as denied so that the caller
 * stops, but rawStatuses stays empty and no settings are offered.
 */
function bridgeFailure(kinds: readonly MediaPermissionKind[]): MediaPermissionResult {
  return {
    ok: false,
    camera: kinds.includes("camera") ? "denied" : null,
    microphone: kinds.includes("microphone") ? "denied" : null,
    rawStatuses: {},
    requested: false,
    blockedKind: kinds[0] ?? null,
    canOpenSettings: false,
    reason: "desktop_bridge_failed",
  };
}

async function queryBrowserPermission(name: MediaPermissionKind): Promise<MediaPermissionState> {
  try {
    return (await navigator.permissions.query({ name })).state;
  } catch {
    // Not every browser has the query, or knows these two names.
    return null;
  }
}

export function hasDesktopMediaPermissions(): boolean {
  // Either method is enough here, while requestDesktopMediaPermissions needs "request" itself and
  // returns null without it.
  return ["getStatus", "request"].some((method) => bridgeOffers(permissionsBridge(), method));
}

export async function queryMediaPermission(kind: MediaPermissionKind): Promise<MediaPermissionState> {
  const answer = await askBridge(permissionsBridge(), "getStatus", [kind]);
  // Only a null state goes on to the browser; "prompt" or "denied" from the shell is final.
  return readPermission(answer, kind).state ?? queryBrowserPermission(kind);
}

/** An empty list asks for both kinds. Null where there is no shell to ask. */
export async function requestDesktopMediaPermissions(
  wanted: readonly MediaPermissionKind[],
): Promise<MediaPermissionResult | null> {
  const bridge = permissionsBridge();
  if (!bridgeOffers(bridge, "request")) return null;
  // The Set drops repeated kinds and keeps the order of their first mention.
  const kinds = [...new Set(wanted.length > 0 ? wanted : PERMISSION_KINDS)];
  const answer = await askBridge(bridge, "request", kinds);
  // Only undefined counts as a failed bridge. Another answer is read field by field, and what it
  // lacks becomes unknown.
  return answer === undefined ? bridgeFailure(kinds) : buildMediaPermissionResult(answer, kinds);
}

export async function openDesktopMediaSettings(kind: MediaPermissionKind): Promise<boolean> {
  return asFlag(asRecord(await askBridge(permissionsBridge(), "openSettings", kind)).ok);
}
