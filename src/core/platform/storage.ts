import { parseJson } from "../readers";
import { listReplaceableKeys } from "./replaceable-values";

/**
 * Key-value storage that never throws. Private modes and blocked cookies make even the
 * `localStorage` getter throw, so the area is looked up inside every guarded call.
 */
export function createSafeStorage(getArea: () => Storage) {
  let tellChange = (_key: string): void => {};

  function guarded<Result>(use: (area: Storage) => Result, fallback: Result): Result {
    try {
      return use(getArea());
    } catch {
      return fallback;
    }
  }

  function get(key: string): string | null {
    return guarded((area) => area.getItem(key), null);
  }

  /** For what the server can send again. Answers what went wrong, or null when the value was stored. */
  function write(key: string, value: string): { error: unknown } | null {
    try {
      getArea().setItem(key, value);
      tellChange(key);
      return null;
    } catch (error) {
      return { error };
    }
  }

  function remove(key: string): void {
    guarded((area) => area.removeItem(key), undefined);
    tellChange(key);
  }

  function keys(): string[] {
    return guarded((area) => Array.from({ length: area.length }, (_, index) => area.key(index) ?? ""), []);
  }

  /**
   * In a full area, what the server can send again gives way to the value. Answers false when the value was not stored
   * all the same: the area is closed, or full of what exists nowhere else.
   */
  function set(key: string, value: string): boolean {
    const isStored = () => write(key, value) === null;
    return (
      isStored() ||
      listReplaceableKeys(keys(), get).some((replaceable) => {
        remove(replaceable);
        return isStored();
      })
    );
  }

  return {
    get,
    set,
    write,
    getJson: (key: string): unknown => parseJson(get(key)),
    setJson: (key: string, value: unknown): boolean => set(key, JSON.stringify(value)),
    remove,
    keys,
    /** Calls `listener` with each key whose value this page has set or removed. */
    tellChanges(listener: typeof tellChange): void {
      tellChange = listener;
    },
  };
}

/** Shared by all tabs and kept across restarts. */
export const deviceStorage = createSafeStorage(() => localStorage);

/** Private to this tab; survives its reloads. */
export const tabStorage = createSafeStorage(() => sessionStorage);

/** For marks that must be kept even when one of the two is blocked or full. */
export const BOTH_STORAGES = [tabStorage, deviceStorage];

export type SafeStorage = typeof deviceStorage;

export function isQuotaError(error: unknown): boolean {
  return /quota/i.test(String(error));
}
