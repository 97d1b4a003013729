/*
 * Records which handlers a frame passes in `routeInbound`, and in what order, given its type, an
 * override of the signed-in state and the step that claims it. A claim by the search, calls or
 * files step ends the pass, while one by the history step changes nothing.
 */
import { expect, test } from "vitest";
import type { AppState } from "../../core/model/app-state";
import { signedInStore } from "../../testing/app-store";
import { routeInbound } from "./inbound-router";

function stepsFor(type: string, overrides: Partial<AppState>, claimedBy: string): string {
  const steps: string[] = [];
  // `push` returns the new length, so its half is always true and only the step named by
  // `claimedBy` answers true.
  const step = (name: string) => () => steps.push(name) > 0 && name === claimedBy;
  routeInbound(
    { type },
    {
      store: signedInStore(overrides),
      handleSignInAnswer: () => false,
      handleSearchResultMessage: step("chips"),
      handleHistoryResultMessage: step("history"),
      clearPendingHistoryRequests: step("clear"),
      handleCallsMessage: step("calls"),
      handleFileMessage: step("files"),
      dispatchServerMessage: step("dispatch"),
      scheduleSaveOutbox: step("save"),
      onAuthed: step("authed"),
    },
  );
  return steps.join(" ");
}

// With `selfId` null, `auth_ok` still passes because it is among the signed-out types, while
// `message` reaches no handler.
test.each([
  ["search_result", {}, "chips", "chips"],
  ["search_result", {}, "", "chips calls files dispatch"],
  ["history_result", {}, "history", "history calls files dispatch save"],
  ["error", {}, "", "clear calls files dispatch save"],
  ["file_offer_result", {}, "files", "calls files"],
  ["auth_ok", { selfId: null }, "", "calls files dispatch authed"],
  ["auth_ok", { netLeader: false }, "", "calls files dispatch"],
  ["message", { selfId: null }, "", ""],
  ["call_invite", { selfId: null }, "calls", ""],
])("%s with %j, claimed by '%s', passes: %s", (type, overrides, claimedBy, steps) => {
  expect(stepsFor(type, overrides, claimedBy)).toBe(steps);
});
