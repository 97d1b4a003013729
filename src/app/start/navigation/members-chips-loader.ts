/*
 * Offers the member-chips API before its code is here. Commands go through `run` into a queue that
 * hands them to the loaded field of their scope, while submits get their answer at once, from that
 * field or from the fallback. The token list on the page is the state that both phases share: it
 * is read there before and after the load, and words moved into it early are there for the loaded
 * feature.
 */
import { holdCalls } from "../../../core/async/held-calls";
import { scheduleIdle } from "../../../core/async/idle";
import { lazyModule } from "../../../core/async/lazy-module";
import {
  findChipsField,
  type MemberScope,
  readMembersInputTokens,
  writeMembersInputTokens,
} from "../../../core/dom/fields/chips-field";
import { splitMemberTokens } from "../../../core/format/input/form-text";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import type { MemberField } from "../../../features/member-chips/member-field";
import { parseMemberToken, resolveMemberTokens } from "../../../features/member-chips/member-tokens";
import type { MembersChipsOptions } from "../../../features/member-chips/members-chips";
import type { CreatePage } from "../../../features/rooms/submits/member-tokens";

type FieldCommand = (field: MemberField) => void;

/**
 * Does by hand, on the page alone, what must not wait for the loaded field: words still being
 * typed become tokens. Without a field on the page nothing happens.
 */
function moveMembersEntryTokens(scope: MemberScope): void {
  const field = findChipsField(scope);
  if (!field) return;
  const typed = splitMemberTokens(field.entry.value).map((word) => parseMemberToken(word).value);
  writeMembersInputTokens(field, [...readMembersInputTokens(scope), ...typed]);
  // Emptied so that the `consumeEntry` still waiting in the queue does not find the same words
  // again.
  field.entry.value = "";
}

/** Unchecked, an id is taken on trust; a handle has to wait for the directory. */
function resolveMemberTokensFallback(tokens: readonly string[]) {
  const ids = tokens.filter((token) => parseMemberToken(token).kind === "id");
  return resolveMemberTokens(tokens, { statusByToken: new Map(ids.map((id) => [id, "ok"])), handleToId: new Map() });
}

/** Stands in for the member chips: until they have loaded, commands wait and submits read the page. */
export function createMembersChipsLoader(options: MembersChipsOptions) {
  let bootScheduled = false;

  const feature = lazyModule(async () => {
    const { createMembersChipsFeature } = await import("../../../features/member-chips/members-chips");
    const created = createMembersChipsFeature(options);
    // Attached within the load, so the listeners are in place before a held command reaches the
    // feature.
    created.installEventListeners();
    return created;
  });
  const commands = holdCalls(feature);

  /** The first call loads at idle time; a later one means that a field is about to be shown. */
  function startDeferredBoot(): void {
    if (bootScheduled) feature.preload();
    else scheduleIdle(feature.preload);
    bootScheduled = true;
  }

  function run(scope: MemberScope, command: FieldCommand): void {
    commands.run(({ fields }) => command(fields[scope]));
  }

  function consumeEntry(scope: MemberScope, commitAll: boolean): void {
    // A submit reads the page right after committing everything, so that case cannot wait for the
    // import. A partial commit can, and a loaded field does both by itself.
    if (commitAll && !feature.peek()) moveMembersEntryTokens(scope);
    run(scope, (field) => field.consumeEntry(commitAll));
  }

  function resolveForSubmit(scope: MemberScope, tokens: readonly string[]) {
    return feature.peek()?.fields[scope].resolve(tokens) ?? resolveMemberTokensFallback(tokens);
  }

  return {
    startDeferredBoot,
    // False tells the caller that the frame was not taken here, which is also the answer until the
    // chips have loaded.
    handleSearchResultMessage: (frame: GatewayMessage) => feature.peek()?.handleSearchResultMessage(frame) ?? false,

    renderMembersAddChips: () => run("members_add", (field) => field.render()),
    drainMembersAddLookups: () => run("members_add", (field) => field.drain()),
    clearMembersAddLookups: () => run("members_add", (field) => field.cancelLookups()),
    consumeMembersAddEntry: (commitAll: boolean) => consumeEntry("members_add", commitAll),
    getMembersAddTokens: () => readMembersInputTokens("members_add"),
    resolveMembersAddTokensForSubmit: (tokens: readonly string[]) => resolveForSubmit("members_add", tokens),

    // For the create forms the page name doubles as the scope, so each page reaches its own field.
    resetCreateMembers: (page: CreatePage) => run(page, (field) => field.reset()),
    drainCreateMembersLookups: (page: CreatePage) => run(page, (field) => field.drain()),
    consumeCreateMembersEntry: consumeEntry,
    getCreateMembersTokens: readMembersInputTokens,
    resolveCreateMembersTokensForSubmit: resolveForSubmit,
  };
}

export type MembersChipsLoader = ReturnType<typeof createMembersChipsLoader>;
