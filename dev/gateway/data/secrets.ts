/*
 * Makes random tokens and ids, SHA-256 digests and password hashes. A hash carries its random salt
 * in front of the derived key, so checking a password needs nothing else.
 */
import { createHash, randomBytes, scryptSync, timingSafeEqual } from "node:crypto";

const SALT_BYTES = 16;
const KEY_BYTES = 32;

export const newToken = () => randomBytes(KEY_BYTES).toString("base64url");

export const newId = (prefix: string) => `${prefix}-${randomBytes(6).toString("hex")}`;

export const sha256 = (data: string | Buffer) => createHash("sha256").update(data).digest("hex");

export function hashPassword(password: string): string {
  const salt = randomBytes(SALT_BYTES);
  return Buffer.concat([salt, scryptSync(password, salt, KEY_BYTES)]).toString("base64");
}

/**
 * The hash must decode to 48 bytes, 16 of salt and 32 of key: `timingSafeEqual` throws on unequal
 * lengths.
 */
export function passwordMatches(password: string, hash: string): boolean {
  const stored = Buffer.from(hash, "base64");
  const key = scryptSync(password, stored.subarray(0, SALT_BYTES), KEY_BYTES);
  return timingSafeEqual(key, stored.subarray(SALT_BYTES));
}
