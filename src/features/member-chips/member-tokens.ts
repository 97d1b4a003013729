import { normalizeHandle } from "../../core/format/input/form-text";
import { digitsOf, formatIdDigitGroups, isIdDigitsText } from "../../core/format/input/id-digits";
import type { MemberTokensResolution } from "../../core/model/directory";

const MIN_ID_DIGITS = 5;

/** A form's answer to a submit that comes too early. The user submits again once it has gone. */
export const CHECKING_MEMBERS = "Проверяем участников… подождите";

export interface MemberToken {
  kind: "id" | "handle" | "invalid";
  /** What the chip shows; for a valid token also what the directory is asked. */
  value: string;
}

export type ChipStatus = "ok" | "warn" | "pending" | "invalid" | "bad";

/** What the directory has answered so far. */
export interface MemberFindings {
  statusByToken: ReadonlyMap<string, ChipStatus>;
  handleToId: ReadonlyMap<string, string>;
}

/** Reads one word of a member list. */
export function parseMemberToken(text: string): MemberToken {
  if (isIdDigitsText(text)) {
    const isLongEnough = digitsOf(text).length >= MIN_ID_DIGITS;
    return isLongEnough ? { kind: "id", value: formatIdDigitGroups(text) } : { kind: "invalid", value: text };
  }
  const handle = normalizeHandle(text);
  return handle ? { kind: "handle", value: handle } : { kind: "invalid", value: text };
}

export function getChipStatus(token: string, { statusByToken }: MemberFindings): ChipStatus {
  return statusByToken.get(token) ?? (parseMemberToken(token).kind === "invalid" ? "invalid" : "pending");
}

/** The member ids that the tokens stand for, or what keeps the form from being sent. */
export function resolveMemberTokens(tokens: readonly string[], findings: MemberFindings): MemberTokensResolution {
  const withStatus = (...statuses: ChipStatus[]) =>
    tokens.filter((token) => statuses.includes(getChipStatus(token, findings)));

  const pending = withStatus("pending");
  if (pending.length > 0) return { ok: false, reason: "pending", pending };
  const invalid = withStatus("bad", "invalid");
  if (invalid.length > 0) return { ok: false, reason: "invalid", invalid };
  const missing = tokens.filter((token) => token.startsWith("@") && !findings.handleToId.has(token));
  if (missing.length > 0) return { ok: false, reason: "missing_handles", missing };
  return { ok: true, members: [...new Set(tokens.map((token) => findings.handleToId.get(token) ?? token))] };
}
