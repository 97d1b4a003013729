/*
 * Checks that the chat column itself empties and hides the bars around the conversation when it is
 * given an inline dialog. It runs on a real layout, while the chat region is a stub that does
 * nothing, so the clearing cannot come from there.
 */
import { expect, test, vi } from "vitest";
import { membersOnDemand } from "../../core/async/late-bound";
import { buildElement } from "../../core/dom/build-element";
import { setHidden } from "../../core/dom/reconcile";
import { createAppLayout } from "../../core/layout/app-layout";
import type { AppActions } from "../../core/model/app-actions";
import { withoutInterruption } from "../../core/model/state/account/online";
import { signedInState } from "../../testing/app-store";
import { PEER_ID } from "../../testing/messages";
import { createChatColumn } from "./chat-column";

test("a dialog in the chat's place takes the search's footer and results away too", () => {
  const layout = createAppLayout(document.body, { iosStandalone: false });
  const bars = [layout.chatTop, layout.chatSearchFooter, layout.chatSearchResults];
  // Filled and shown first; bars that start out empty and hidden would let the test pass without
  // any work done.
  for (const bar of bars) {
    bar.append("поиск");
    setHidden(bar, false);
  }
  const renderChatColumn = createChatColumn({
    layout,
    actions: membersOnDemand<AppActions>(() => vi.fn()),
    chat: { renderChat() {}, hideChat() {} },
    redraw() {},
  });
  const state = signedInState({ chatSearchOpen: true, modal: { kind: "invite_user", peer: PEER_ID } });
  renderChatColumn(withoutInterruption(state), buildElement("div"), false);
  // A bar is kept by the filter if it fails either condition, so the empty list means each one is
  // both childless and hidden.
  expect(bars.filter((bar) => bar.hasChildNodes() || !bar.classList.contains("hidden"))).toEqual([]);
});
