import { deviceStorage } from "../../core/platform/storage";
import { asRecord, type UnknownRecord } from "../../core/readers";

interface UserStoreOptions<Value> {
  /** The storage key, up to the colon before the user's id. */
  keyPrefix: string;
  /** Stored as `v` in the record. */
  version: number;
  /** Reads the stored record, which is empty when nothing valid is stored, and enforces the limits. */
  read: (stored: UnknownRecord) => Value;
  /** The normalised fields to store beside `v`, or null for an empty value, which removes the key. */
  write: (value: Value) => UnknownRecord | null;
}

export function userStoreKey(keyPrefix: string, userId: string): string {
  return `${keyPrefix}:${userId}`;
}

/** One slice of one user's data on this device. A value of another version reads as empty. */
export function createUserStore<Value>({ keyPrefix, version, read, write }: UserStoreOptions<Value>) {
  const keyFor = (userId: string) => userStoreKey(keyPrefix, userId);

  function load(userId: string): Value {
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

  return { keyFor, load, save };
}

export interface FieldStoreOptions<Value> {
  keyPrefix: string;
  version: number;
  /** The one field that is stored beside `v`. */
  field: string;
  normalize: (value: unknown) => Value;
}

/** The usual case: one list or map, normalised in both directions and removed when it is empty. */
export function createFieldStore<Value extends object>({
  keyPrefix,
  version,
  field,
  normalize,
}: FieldStoreOptions<Value>) {
  return createUserStore<Value>({
    keyPrefix,
    version,
    read: (stored) => normalize(stored[field]),
    write(value) {
      const normalized = normalize(value);
      return Object.keys(normalized).length > 0 ? { [field]: normalized } : null;
    },
  });
}
