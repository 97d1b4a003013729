/** A build id is the client version, a hyphen and twelve hexadecimal digits. A bare version is accepted too. */
import { asText } from "../../readers";
import { deviceStorage } from "../storage";

export const CLIENT_VERSION = import.meta.env.CLIENT_VERSION;

const ACTIVE_BUILD_KEY = "tolvira_active_build_id_v1";
const HASH_SUFFIX = /-([0-9a-f]{12})$/i;

export interface BuildIdParts {
  version: string;
  build: string | null;
}

export function parseBuildId(value: string | null): BuildIdParts {
  const id = asText(value);
  return { version: id.replace(HASH_SUFFIX, ""), build: HASH_SUFFIX.exec(id)?.[1]?.toLowerCase() ?? null };
}

/** "Newer" means "different": a rolled-back release must reach the user as well. */
export function isNewerBuild(currentId: string | null, candidateId: string | null): boolean {
  const current = parseBuildId(currentId);
  const candidate = parseBuildId(candidateId);
  if (!current.version || !candidate.version) return false;
  return current.version !== candidate.version || (candidate.build !== null && candidate.build !== current.build);
}

/** The build this device last confirmed as running. One of another version is stale, and is removed. */
export function readActiveBuildId(clientVersion: string): string | null {
  const { version } = parseBuildId(clientVersion);
  const stored = asText(deviceStorage.get(ACTIVE_BUILD_KEY));
  if (!version || !stored) return null;
  if (parseBuildId(stored).version === version) return stored;
  clearActiveBuildId();
  return null;
}

/** The id that the build step wrote into the index page. The development server leaves none. */
function readPageBuildId(): string | null {
  const manifest = document.querySelector("link[rel=manifest]")?.getAttribute("href") ?? "";
  return /[?&]v=([^&]+)/.exec(manifest)?.[1] ?? null;
}

/** Without this, a first visit would take the worker's id for a newer build and reload into itself. */
export function adoptPageBuildId(): void {
  setActiveBuildId(readPageBuildId() ?? "");
}

export function resolveClientBuildId(clientVersion: string): string {
  return readPageBuildId() ?? readActiveBuildId(clientVersion) ?? clientVersion;
}

export function setActiveBuildId(id: string): void {
  if (parseBuildId(id).version) deviceStorage.set(ACTIVE_BUILD_KEY, id.trim());
}

export function clearActiveBuildId(): void {
  deviceStorage.remove(ACTIVE_BUILD_KEY);
}
