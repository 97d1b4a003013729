/*
 * Counts how many frames reach a mocked send function when requests are repeated. The first table
 * offers two frames in a row, the second puts an event between two equal registrations, and the
 * last test lets the mock refuse. A fresh guard in each case keeps requests that still wait from
 * leaking into the next.
 */
import { expect, test, vi } from "vitest";
import type { OutgoingFrame } from "../../core/model/frames/gateway-message";
import { createSingleRequests } from "./single-requests";

const REGISTER: OutgoingFrame = { type: "register", password: "1" };
const answer = (accept: boolean): OutgoingFrame => ({ type: "authz_response", peer: "1", accept });
const invite = (...members: string[]): OutgoingFrame => ({ type: "group_add", group_id: "g", members });

test.each<[string, OutgoingFrame, OutgoingFrame, number]>([
  ["a creation, even with another password,", REGISTER, { type: "register", password: "2" }, 1],
  ["the same invitation", invite("1"), invite("1"), 1],
  ["another invitation", invite("1"), invite("2"), 2],
  ["an answer to a request", answer(true), answer(false), 1],
  ["a switch", { type: "mute_set", peer: "1", value: true }, { type: "mute_set", peer: "1", value: true }, 2],
])("%s is sent as often as it should be", (_, first, second, times) => {
  const send = vi.fn(() => true);
  const requests = createSingleRequests(send);
  // A repeat that is held back still returns true: its request is under way, so the caller must
  // not take it for a failure.
  expect([requests.send(first), requests.send(second)]).toEqual([true, true]);
  expect(send).toHaveBeenCalledTimes(times);
});

// A count of 2 means that the event freed the registration, and 1 that it still waits. An
// auth_fail answers a different request, so it frees nothing here.
test.each<[string, (requests: ReturnType<typeof createSingleRequests>) => void, number]>([
  ["its answer", ({ noteAnswer }) => noteAnswer({ type: "register_fail" }), 2],
  ["an error", ({ noteAnswer }) => noteAnswer({ type: "error" }), 2],
  ["a disconnect", ({ forgetAll }) => forgetAll(), 2],
  ["another answer", ({ noteAnswer }) => noteAnswer({ type: "auth_fail" }), 1],
])("after %s the form is sent %j", (_, event, times) => {
  const send = vi.fn(() => true);
  const requests = createSingleRequests(send);
  requests.send(REGISTER);
  event(requests);
  requests.send(REGISTER);
  expect(send).toHaveBeenCalledTimes(times);
});

test("a request that did not leave can be made again", () => {
  const send = vi.fn(() => false);
  const requests = createSingleRequests(send);
  expect([requests.send(REGISTER), requests.send(REGISTER)]).toEqual([false, false]);
  expect(send).toHaveBeenCalledTimes(2);
});
