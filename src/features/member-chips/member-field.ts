/*
 * Keeps one form's member field in step with its tokens, its chips and the directory's answers.
 * Typed text goes through `consumeEntry`, which splits it, asks about the new tokens and passes
 * the full list to `setTokens` to be written, drawn and sent for lookup. Answers come back through
 * `applyResults` and reach the screen by `onStatusChange`. The token list is not held here but
 * read back from the form each time, and most work stops quietly while that form is closed.
 */
import {
  type ChipsField,
  findChipsField,
  type MemberScope,
  readMembersInputTokens,
  writeMembersInputTokens,
} from "../../core/dom/fields/chips-field";
import { formatIdInputInPlace } from "../../core/dom/fields/id-input";
import { focusElement } from "../../core/dom/focus";
import { splitMemberTokens } from "../../core/format/input/form-text";
import type { AppState } from "../../core/model/app-state";
import type { RoomKind } from "../../core/model/chat-target";
import type { UserSearchResult } from "../../core/model/directory";
import { withDialogChanged } from "../../core/model/state/dialogs";
import type { Store } from "../../core/store";
import { createChipList } from "./chip-list";
import { createMemberLookups } from "./member-lookups";
import { CHECKING_MEMBERS, parseMemberToken, resolveMemberTokens } from "./member-tokens";

interface MemberFieldOptions {
  store: Store;
  sendSearch: (query: string) => void;
  sentLookupExpiry: Map<string, number>;
}

const ENDS_IN_SEPARATOR = /[\s,]$/;

/** The kind of room that the scope's form adds to; null while that form is not open. */
function openRoomKind({ modal, page }: AppState, scope: MemberScope): RoomKind | null {
  if (scope === "members_add") return modal?.kind === "members_add" ? modal.targetKind : null;
  if (page !== scope) return null;
  return scope === "group_create" ? "group" : "board";
}

/**
 * Clears the message just when it is the checking notice, so that other errors stay; otherwise the
 * same state object is returned.
 */
function withoutCheckingNotice(state: AppState, scope: MemberScope): AppState {
  if (scope === "members_add") {
    const { modal } = state;
    const isShown = modal?.kind === scope && modal.message === CHECKING_MEMBERS;
    return isShown ? withDialogChanged(state, modal, { message: undefined }) : state;
  }
  const message = scope === "group_create" ? "groupCreateMessage" : "boardCreateMessage";
  return state[message] === CHECKING_MEMBERS ? { ...state, [message]: "" } : state;
}

/** One field of member chips: turns typed text into chips and has them checked. */
export function createMemberField(scope: MemberScope, { store, sendSearch, sentLookupExpiry }: MemberFieldOptions) {
  const roomKind = () => openRoomKind(store.get(), scope);
  const canSend = () => roomKind() !== null && store.get().authed;
  const lookups = createMemberLookups({ canSend, sendSearch, sentLookupExpiry, onStatusChange });
  const drawChips = createChipList();
  const tokens = () => readMembersInputTokens(scope);
  const find = () => (roomKind() ? findChipsField(scope) : null);
  const resolve = (submitted: readonly string[]) => resolveMemberTokens(submitted, lookups.findings);

  function render(): void {
    const field = find();
    if (field) drawChips(field.chips, tokens(), lookups.findings);
  }

  function onStatusChange(): void {
    render();
    // `pending` exists on the result just while some token is unchecked. Once it is gone the
    // notice goes too, even if the outcome is "invalid".
    if (!("pending" in resolve(tokens()))) store.set((state) => withoutCheckingNotice(state, scope));
  }

  // Repeated calls are harmless: waiting tokens form a set, and `request` ignores invalid ones.
  function drain(): void {
    // Tokens committed before this module had loaded were never asked about.
    for (const token of tokens()) if (!lookups.findings.statusByToken.has(token)) lookups.request(token);
    lookups.drain();
  }

  function setTokens(field: ChipsField, next: readonly string[]): void {
    // The write must come first, since `render` and `drain` read the tokens back from the form.
    writeMembersInputTokens(field, next);
    render();
    drain();
  }

  /** Turns the entry's finished words into chips; with `commitAll` the last word counts as finished too. */
  function consumeEntry(commitAll: boolean): void {
    const field = find();
    if (!field) return;
    const { entry } = field;
    const words = splitMemberTokens(entry.value);
    // "12345 7778" gives the word "12345" and keeps "7778" in the entry; with a trailing space, or
    // with `commitAll`, both become chips.
    const remainder = commitAll || ENDS_IN_SEPARATOR.test(entry.value) ? "" : (words.pop() ?? "");
    const known = tokens();
    // Words are compared in parsed form, so 111222333 adds nothing beside an existing 111-222-333.
    const added = words.map((word) => parseMemberToken(word).value).filter((token) => !known.includes(token));
    // Asked explicitly, because `drain` skips a token that still has a status from before.
    for (const token of added) lookups.request(token);
    setTokens(field, [...known, ...added]);
    if (entry.value !== remainder) entry.value = remainder;
    // Only now: grouping drops blanks, and would fuse a list of ids into one.
    formatIdInputInPlace(entry);
  }

  function remove(field: ChipsField, token: string): void {
    // Forgetting first frees the place of a lookup in flight, so the `drain` inside `setTokens`
    // can send the next one.
    lookups.forget(token);
    setTokens(
      field,
      tokens().filter((kept) => kept !== token),
    );
    // If the removed chip was the last pending one, no answer will come to clear the notice.
    onStatusChange();
  }

  function edit(field: ChipsField, token: string): void {
    // The token has to leave the list first, or committing the same text again would find it known
    // and add nothing.
    remove(field, token);
    field.entry.value = token;
    focusElement(field.entry);
    field.entry.setSelectionRange(token.length, token.length);
    formatIdInputInPlace(field.entry);
  }

  // False means that the answer was not for this field: its form is closed or no token waits for
  // that query.
  function applyResults(query: string, results: readonly UserSearchResult[]): boolean {
    const kind = roomKind();
    return kind !== null && lookups.applyResults(query, results, kind);
  }

  return {
    find,
    tokens,
    render,
    drain,
    consumeEntry,
    remove,
    edit,
    applyResults,
    resolve,
    cancelLookups: lookups.cancel,
    reset: lookups.reset,
  };
}

export type MemberField = ReturnType<typeof createMemberField>;
