/*
 * Fetches the skin list and reduces it to entries with valid, unique ids. A failed request, an
 * error status and unreadable JSON all end as null, which the caller can tell from a list that
 * names no skins.
 */
import type { SkinEntry } from "../model/app-state";
import { asList, asRecord, asText } from "../readers";
import { DEFAULT_SKIN_ID, DEFAULT_SKIN_TITLE, normalizeSkinId } from "./skin";

const SKIN_LIST_URL = "./skins/skins.json";

/** The skins that ship with the client, the default one first; null when the list cannot be read. */
export async function loadSkinList(): Promise<SkinEntry[] | null> {
  const file = await fetch(SKIN_LIST_URL, { headers: { Accept: "application/json" } })
    .then((response): Promise<unknown> | null => (response.ok ? response.json() : null))
    .catch(() => null);
  return file === null ? null : parseSkinList(file);
}

function parseSkinList(file: unknown): SkinEntry[] {
  const skins = new Map<string, SkinEntry>();
  for (const entry of asList(asRecord(file).skins).map(asRecord)) {
    const id = normalizeSkinId(entry.id);
    skins.set(id, { id, title: asText(entry.title || entry.name) || id });
  }
  // Entries whose id is missing or invalid were normalized to the default id, so this drops them
  // too.
  skins.delete(DEFAULT_SKIN_ID);
  const others = [...skins.values()].sort((a, b) => a.title.localeCompare(b.title));
  return [{ id: DEFAULT_SKIN_ID, title: DEFAULT_SKIN_TITLE }, ...others];
}
