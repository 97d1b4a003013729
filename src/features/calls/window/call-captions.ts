/*
 * Works out what the call window writes about a call: who is at the other end, which phase it is
 * in and how long it has lasted. Everything is computed from the arguments, with no state kept
 * here.
 */
import { formatSenderLabel } from "../../../core/format/labels";
import type { AppState } from "../../../core/model/app-state";
import type { ChatTarget } from "../../../core/model/chat-target";
import type { CallModalState } from "../../../core/model/dialogs/modal-state";
import { findRoom } from "../../../core/model/state/account/rooms";

/**
 * Skips empty ids and the user's own. When nothing else is left the first candidate stands, so a
 * call to oneself still has an id.
 */
function callPeerId({ selfId }: AppState, { incoming, from, to }: CallModalState): string {
  const candidates = incoming ? [from, to] : [to];
  return candidates.find((id) => id && id !== selfId) ?? candidates[0] ?? "";
}

/** The group, or the user at the other end; the id is empty when the server named neither. */
export function callPeer(state: AppState, call: CallModalState): ChatTarget {
  return call.room ? { kind: "group", id: call.room } : { kind: "dm", id: callPeerId(state, call) };
}

export function formatCallPeerTitle(state: AppState, { kind, id }: ChatTarget): string {
  const name = kind === "dm" ? formatSenderLabel(state, id) : findRoom(state, kind, id)?.name?.trim();
  // An empty name falls through to the id, and an empty id to the general word.
  return name || id || "Звонок";
}

export function callPhaseLabel({ phase, incoming }: CallModalState): string {
  if (phase === "ringing") return incoming ? "входящий…" : "звоним…";
  return phase === "active" ? "в звонке" : "создание…";
}

/** "1:05", and from an hour on "1:02:05". */
export function formatCallDuration(elapsedMs: number): string {
  // A start that lies ahead of the clock reads as zero.
  const seconds = Math.max(0, Math.floor(elapsedMs / 1000));
  const minutes = Math.floor(seconds / 60);
  const twoDigits = (count: number) => String(count % 60).padStart(2, "0");
  // 3,725,000 ms is 3725 seconds or 62 minutes: the lead is "1:02", and the 5 seconds left over
  // make it "1:02:05".
  const lead = minutes < 60 ? minutes : `${Math.floor(minutes / 60)}:${twoDigits(minutes)}`;
  return `${lead}:${twoDigits(seconds)}`;
}
