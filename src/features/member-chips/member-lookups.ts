import { createDebouncer } from "../../core/async/debounce";
import type { RoomKind } from "../../core/model/chat-target";
import type { UserSearchResult } from "../../core/model/directory";
import { type ChipStatus, parseMemberToken } from "./member-tokens";

const MEMBER_LOOKUP_TIMEOUT_MS = 2500;
const LOOKUP_CLAIM_MS = 10_000;

interface MemberLookupsOptions {
  canSend: () => boolean;
  sendSearch: (query: string) => void;
  /** Until when the answer to each sent lookup is the chips' own; shared by all fields. */
  sentLookupExpiry: Map<string, number>;
  onStatusChange: () => void;
}

interface Finding {
  status: ChipStatus;
  memberId?: string;
}

const NOT_FOUND: Finding = { status: "bad" };

/** An id must be found as it is; a handle stands for the first person in the answer. */
function memberTokenStatusFromResults(token: string, results: readonly UserSearchResult[], kind: RoomKind): Finding {
  const member = results.find(({ id, group, board }) => !group && !board && (token.startsWith("@") || id === token));
  if (!member) return NOT_FOUND;
  // Only contacts can be added to a group without their consent.
  return { status: kind === "group" && member.friend === false ? "warn" : "ok", memberId: member.id };
}

/** Checks the tokens of one field against the directory. Answers carry no request id, so one is asked at a time. */
export function createMemberLookups({ canSend, sendSearch, sentLookupExpiry, onStatusChange }: MemberLookupsOptions) {
  const statusByToken = new Map<string, ChipStatus>();
  const handleToId = new Map<string, string>();
  /** The tokens that await an answer, in the order of asking. */
  const waiting = new Set<string>();
  let inFlight: string | null = null;
  const timeout = createDebouncer(onTimeout, MEMBER_LOOKUP_TIMEOUT_MS);

  function onTimeout(): void {
    if (inFlight !== null && canSend()) settle(inFlight, NOT_FOUND);
    else endQuestion();
  }

  /** A token that still waits will be asked about again. */
  function endQuestion(): void {
    inFlight = null;
    timeout.cancel();
  }

  function stopWaitingFor(token: string): void {
    waiting.delete(token);
    if (inFlight === token) endQuestion();
  }

  function settle(token: string, { status, memberId }: Finding): void {
    stopWaitingFor(token);
    sentLookupExpiry.delete(token);
    statusByToken.set(token, status);
    if (memberId && token.startsWith("@")) handleToId.set(token, memberId);
    else handleToId.delete(token);
    onStatusChange();
    drain();
  }

  /** A token that was checked before shows its last status until the new answer comes. */
  function request(token: string): void {
    if (parseMemberToken(token).kind !== "invalid") waiting.add(token);
  }

  function drain(): void {
    if (!canSend()) {
      // The answer was lost with the connection.
      endQuestion();
      return;
    }
    const [next] = waiting;
    if (next === undefined || inFlight !== null) return;
    inFlight = next;
    sentLookupExpiry.set(next, Date.now() + LOOKUP_CLAIM_MS);
    timeout.schedule();
    sendSearch(next);
  }

  /** Answers whether a token was waiting for these results. */
  function applyResults(query: string, results: readonly UserSearchResult[], roomKind: RoomKind): boolean {
    if (!waiting.has(query)) return false;
    settle(query, memberTokenStatusFromResults(query, results, roomKind));
    return true;
  }

  function forget(token: string): void {
    stopWaitingFor(token);
    statusByToken.delete(token);
    handleToId.delete(token);
  }

  /** Drops the open questions and keeps the answers. */
  function cancel(): void {
    for (const token of waiting) stopWaitingFor(token);
  }

  function reset(): void {
    cancel();
    statusByToken.clear();
    handleToId.clear();
  }

  return { findings: { statusByToken, handleToId }, request, drain, applyResults, forget, cancel, reset };
}
