import { asList, asRecord, asText, isRecord } from "../../core/readers";
import { hasSameJson } from "../../core/records";

const identityOf = (item: unknown) => asText(asRecord(item).id) || asText(asRecord(item).localId) || item;
const byIdentity = (items: unknown) => new Map(asList(items).map((item) => [identityOf(item), item]));

/** A changed entry moves to the end, as in the drafts, whose order is that of their last change. */
function mergeRecords(base: unknown, mine: unknown, theirs: unknown) {
  const [before, after, merged] = [asRecord(base), asRecord(mine), { ...asRecord(theirs) }];
  for (const key of Object.keys({ ...before, ...after })) {
    if (hasSameJson(before[key], after[key])) continue;
    const value = mergeEdits(before[key], after[key], merged[key]);
    delete merged[key];
    if (value !== undefined) merged[key] = value;
  }
  return merged;
}

/** Items are known by their `id` or `localId`, or else by their value. New ones come first. */
function mergeLists(base: unknown, mine: unknown, theirs: unknown) {
  const [before, after, stored] = [byIdentity(base), byIdentity(mine), byIdentity(theirs)];
  const added = [...after].filter(([id]) => !before.has(id) && !stored.has(id)).map(([, item]) => item);
  const kept = [...stored].filter(([id]) => !before.has(id) || after.has(id));
  return [
    ...added,
    ...kept.map(([id, item]) => (before.has(id) ? mergeEdits(before.get(id), after.get(id), item) : item)),
  ];
}

/** Joins two edits of one stored value, down to the entries of its maps and lists. Where both changed one, `mine` wins. */
export function mergeEdits(base: unknown, mine: unknown, theirs: unknown): unknown {
  if (hasSameJson(mine, base)) return theirs;
  if (hasSameJson(theirs, base)) return mine;
  const versions = [base, mine, theirs];
  if (versions.some(Array.isArray)) return mergeLists(base, mine, theirs);
  return versions.some(isRecord) ? mergeRecords(base, mine, theirs) : mine;
}
