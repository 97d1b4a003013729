/*
 * Shows that paging works from the server alone when opening the database throws, and that the
 * cache statistics then answer null.
 */
import { expect, test, vi } from "vitest";
import { historyRig, idRange, useFakeClock } from "../../testing/history-rig";
import { SELF_ID } from "../../testing/messages";
import { getHistoryCacheStats } from "../message-cache/history-cache";

test("with a database that refuses to open, the whole history comes from the server", async () => {
  useFakeClock();
  const open = vi.fn(() => {
    throw new DOMException("denied", "SecurityError");
  });
  vi.stubGlobal("indexedDB", { open });
  const rig = historyRig(idRange(1, 900));

  rig.open();
  await rig.pageToTop();

  expect(rig.ids()).toEqual(idRange(1, 900));
  expect(await getHistoryCacheStats(SELF_ID)).toBeNull();
  // One call in all: after the refusal, opening is not tried again for each page.
  expect(open).toHaveBeenCalledOnce();
});
