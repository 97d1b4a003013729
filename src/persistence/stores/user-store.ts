import { deviceStorage } from "../../core/platform/storage";
import { asRecord, type UnknownRecord } from "../../core/readers";
import { hasSameJson } from "../../core/records";
import { mergeEdits } from "./merge-edits";

interface StoredForm {
  /** The storage key, up to the colon before the user's id. */
  keyPrefix: string;
  /** Stored as `v` in the record. */
  version: number;
  /** An older key, which is never read, only swept away on load. */
  formerKeyPrefix?: string;
}

interface UserStoreOptions<Value> extends StoredForm {
  /** Reads the stored record, which is empty when nothing valid is stored, and enforces the limits. */
  read: (stored: UnknownRecord) => Value;
  /** The normalised fields to store beside `v`, or null for an empty value, which removes the key. */
  write: (value: Value) => UnknownRecord | null;
}

export function userStoreKey(keyPrefix: string, userId: string): string {
  return `${keyPrefix}:${userId}`;
}

/** One slice of one user's data on this device. A value of another version reads as empty. */
export function createUserStore<Value>(options: UserStoreOptions<Value>) {
  const { keyPrefix, version, formerKeyPrefix, read, write } = options;
  const keyFor = (userId: string) => userStoreKey(keyPrefix, userId);

  function load(userId: string): Value {
    if (formerKeyPrefix) deviceStorage.remove(userStoreKey(formerKeyPrefix, userId));
    const stored = asRecord(userId ? deviceStorage.getJson(keyFor(userId)) : null);
    return read(stored.v === version ? stored : {});
  }

  /** Answers false when the device refused the write. */
  function save(userId: string, value: Value): boolean {
    if (!userId) return false;
    const fields = write(value);
    if (fields) return deviceStorage.setJson(keyFor(userId), { v: version, ...fields });
    deviceStorage.remove(keyFor(userId));
    return true;
  }

  /**
   * Shares the value between the tabs, which all keep it under the same key. Each tab remembers what it last read or
   * wrote there. Whatever differs from that in the tab is its own change, and whatever differs in the storage is
   * another tab's. So a tab that saves keeps the others' changes. docs/tabs.md tells what else the tabs share.
   */
  function share() {
    let seen: UnknownRecord = {};
    const fieldsOf = (value: Value) => write(value) ?? {};

    function loadShared(userId: string): Value {
      const stored = load(userId);
      seen = fieldsOf(stored);
      return stored;
    }

    /** The tab's value with the changes that other tabs have stored since; the same value when there are none. */
    function adopt(userId: string, value: Value): Value {
      const before = seen;
      loadShared(userId);
      return hasSameJson(seen, before) ? value : read(asRecord(mergeEdits(before, fieldsOf(value), seen)));
    }

    /** Writes a value that has just gone through `adopt`. */
    function saveShared(userId: string, value: Value): void {
      const fields = fieldsOf(value);
      if (!hasSameJson(fields, seen) && save(userId, value)) seen = fields;
    }

    /** Stores again what this tab last saw there, when the user has deleted the browser's data. */
    function restore(userId: string): void {
      save(userId, read(seen));
    }

    return { keyFor, load: loadShared, adopt, save: saveShared, restore };
  }

  return { keyFor, load, save, share };
}

export type SharedValue<Value> = ReturnType<ReturnType<typeof createUserStore<Value>>["share"]>;

interface FieldStoreOptions<Value> extends StoredForm {
  /** The one field that is stored beside `v`. */
  field: string;
  normalize: (value: unknown) => Value;
}

/** The usual case: one list or map, normalised in both directions and removed when it is empty. */
export function createFieldStore<Value extends object>({ field, normalize, ...form }: FieldStoreOptions<Value>) {
  return createUserStore<Value>({
    ...form,
    read: (stored) => normalize(stored[field]),
    write(value) {
      const normalized = normalize(value);
      return Object.keys(normalized).length > 0 ? { [field]: normalized } : null;
    },
  });
}
