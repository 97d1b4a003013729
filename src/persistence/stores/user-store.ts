import { deviceStorage } from "../../core/platform/storage";
import { asRecord, type UnknownRecord } from "../../core/readers";

interface UserStoreOptions<Value> {
  /** The `<name>` of the key `tolvira_<name>_v<version>:<user id>`. */
  name: string;
  version: number;
  /** Reads the stored record, which is empty when nothing valid is stored, and enforces the limits. */
  read: (stored: UnknownRecord) => Value;
  /** The normalised fields to store beside `v`, or null for an empty value, which removes the key. */
  write: (value: Value) => UnknownRecord | null;
}

export function userStoreKey(name: string, version: number, userId: string): string {
  return `tolvira_${name}_v${version}:${userId}`;
}

/** One slice of one user's data on this device. A value of another version reads as empty. */
export function createUserStore<Value>({ name, version, read, write }: UserStoreOptions<Value>) {
  const keyFor = (userId: string) => userStoreKey(name, version, userId);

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

interface FieldStoreOptions<Value> {
  name: string;
  version: number;
  /** The one field that is stored beside `v`. */
  field: string;
  normalize: (value: unknown) => Value;
}

/** The usual case: one list or map, normalised in both directions and removed when it is empty. */
export function createFieldStore<Value extends object>({ name, version, field, normalize }: FieldStoreOptions<Value>) {
  return createUserStore<Value>({
    name,
    version,
    read: (stored) => normalize(stored[field]),
    write(value) {
      const normalized = normalize(value);
      return Object.keys(normalized).length > 0 ? { [field]: normalized } : null;
    },
  });
}
