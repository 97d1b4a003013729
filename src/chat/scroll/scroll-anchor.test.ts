/*
 * Checks which line relocateAnchor picks when an older page slips in beneath an unsent message.
 */
import { expect, test } from "vitest";
import { incoming, PEER_KEY, unsent } from "../../testing/messages";
import { relocateAnchor } from "./scroll-anchor";

test("the reader's place is held by a stored message, not by an old unsent one above it", () => {
  const failed = unsent("a", { status: "error", ts: 0 });
  const held = [failed, incoming(5), incoming(6)];
  const lines = held.map((message, index) => ({ message, index, edge: "top" as const, y: index * 40 }));
  // The unsent message keeps index 0, which would give a shift of 0; `incoming(5)` goes from 1 to
  // 3.
  const withOlderPage = [failed, incoming(3), incoming(4), ...held.slice(1)];
  expect(relocateAnchor({ key: PEER_KEY, lines, scrollTop: 0, width: 0 }, withOlderPage)).toMatchObject({
    line: { message: held[1], index: 3 },
    shift: 2,
  });
});
