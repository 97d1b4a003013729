import { setAttribute } from "../../core/dom/reconcile";
import {
  type MediaPermissionKind,
  type MediaPermissionState,
  queryMediaPermission,
} from "../../core/platform/capture/media-permissions";
import { isPageHidden } from "../../core/platform/tab-probes";

const DENIED_SUFFIXES = {
  camera: " (нет доступа к камере)",
  microphone: " (нет доступа к микрофону)",
  both: " (нет доступа к камере и микрофону)",
};

export type PermissionStates = Partial<Record<MediaPermissionKind, MediaPermissionState>>;

function combineStates(states: readonly MediaPermissionState[]): MediaPermissionState {
  if (states.includes("denied")) return "denied";
  if (states.every((state) => state === "granted")) return "granted";
  return states.some(Boolean) ? "prompt" : null;
}

interface PermissionDisplayOptions {
  button: HTMLElement;
  kinds: readonly MediaPermissionKind[];
  /** What the accessible label gains while access is denied, given the title's suffix. */
  labelSuffix: (titleSuffix: string) => string;
}

/** Keeps a recorder's button telling whether its devices may be used. */
export function createPermissionDisplay({ button, kinds, labelSuffix }: PermissionDisplayOptions) {
  const { title } = button;
  const label = button.getAttribute("aria-label") ?? title;
  /** A slow answer must not replace that of a later question. */
  let revision = 0;

  function show(states: PermissionStates): void {
    revision++;
    const [denied, alsoDenied] = kinds.filter((kind) => states[kind] === "denied");
    const suffix = denied && DENIED_SUFFIXES[alsoDenied ? "both" : denied];
    setAttribute(button, "data-media-perm", combineStates(kinds.map((kind) => states[kind] ?? null)));
    setAttribute(button, "title", suffix ? title + suffix : title);
    setAttribute(button, "aria-label", suffix ? label + labelSuffix(suffix) : label);
  }

  /** Asks for the states that are not `known` yet, and shows them all. */
  async function refresh(known: PermissionStates = {}): Promise<PermissionStates> {
    const asked = ++revision;
    const states: PermissionStates = {};
    for (const kind of kinds) states[kind] = known[kind] ?? (await queryMediaPermission(kind));
    if (asked === revision) show(states);
    return states;
  }

  /** Permissions are changed elsewhere, so they are read again whenever the user comes back. */
  function bind(): void {
    document.addEventListener("visibilitychange", () => isPageHidden() || void refresh());
    window.addEventListener("focus", () => void refresh());
    void refresh();
  }

  return { bind, show, refresh };
}
