/*
 * Holds what the submits share about members entered as chips: the calls they make on the input
 * fields, and the wording for a list that could not be resolved. A submit commits the typed text,
 * reads the tokens and resolves them, and a failed resolution goes to describeUnresolved.
 */
import { formatShortList } from "../../../core/format/short-list";
import type { MemberTokensResolution } from "../../../core/model/directory";
import { CHECKING_MEMBERS } from "../../member-chips/member-tokens";

const NAMED_TOKENS_MAX = 6;

/**
 * Room creation builds these strings as `${kind}_create` and compares them with the store's page,
 * so all three must agree.
 */
export type CreatePage = "group_create" | "board_create";

/** What the submits ask of the fields in which members are entered as chips. */
export interface MembersChips {
  consumeMembersAddEntry(commitAll: boolean): void;
  getMembersAddTokens(): string[];
  resolveMembersAddTokensForSubmit(tokens: string[]): MemberTokensResolution;
  drainMembersAddLookups(): void;
  consumeCreateMembersEntry(page: CreatePage, commitAll: boolean): void;
  getCreateMembersTokens(page: CreatePage): string[];
  resolveCreateMembersTokensForSubmit(page: CreatePage, tokens: string[]): MemberTokensResolution;
  drainCreateMembersLookups(page: CreatePage): void;
}

/**
 * Accepts failures only, so the caller has to test ok first. Each reason narrows the type, which
 * makes invalid or missing readable in its own case.
 */
export function describeUnresolved(resolution: Extract<MemberTokensResolution, { ok: false }>): string {
  switch (resolution.reason) {
    case "pending":
      return CHECKING_MEMBERS;
    case "invalid":
      return `Исправьте участников: ${formatShortList(resolution.invalid, NAMED_TOKENS_MAX)}`;
    case "missing_handles":
      return `Не удалось найти: ${formatShortList(resolution.missing, NAMED_TOKENS_MAX)}`;
  }
}
