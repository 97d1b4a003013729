/*
 * Redraws what surrounds the message list from one ChatView. The top area is set first, then the
 * search footer and results are requested through the on-demand mounts, then the selection bar is
 * refreshed. Two change detectors remember the previous inputs, so that scrolling to the filter
 * tab and rebuilding the selection bar happen only on a change. hideBars is the counterpart for
 * when the chat leaves the screen.
 */
import { setChildren } from "../../core/dom/reconcile";
import { scrollMatchIntoView } from "../../core/dom/scroll-match";
import { type AppLayout, setChatTopShown } from "../../core/layout/app-layout";
import { createChangeDetector } from "../../core/same-inputs";
import { pinnedIdsSignature } from "../../persistence/stores/pinned-messages";
import type { ChatView } from "../chat-view";
import { type AuxMounts, fillRegion } from "./aux-mounts";
import { createChatTitle } from "./chat-title";
import { createChatSearchBar } from "./search-bar";
import { describeSelection, renderSelectionBar } from "./selection-bar";

/** Everything around the lines: the title, the pinned bar, the search's three regions and the selection bar. */
export function createChatBars(layout: AppLayout, aux: AuxMounts) {
  const { chatTop, chatSelectionBar } = layout;
  const renderChatTitle = createChatTitle();
  const renderChatSearchBar = createChatSearchBar();
  const filterTabChanged = createChangeDetector();
  const selectionChanged = createChangeDetector();

  function renderPinnedBar({ state, key, msgs, pinnedIds, pinnedActive }: ChatView): HTMLElement | null {
    // The hidden mark is the signature of a pin list rather than a flag, so it hides the bar only
    // while the list still has that signature.
    if (pinnedIds.length === 0 || pinnedIdsSignature(pinnedIds) === state.pinnedBarHidden[key]) return null;
    return aux.mountPinnedBar({ msgs, pinnedIds, activeRaw: pinnedActive });
  }

  function renderTop(view: ChatView): void {
    const { state, key, hasMouse, searchActive } = view;
    const searchBar = state.chatSearchOpen && hasMouse && renderChatSearchBar(state);
    setChatTopShown(layout, true);
    setChildren(chatTop, [renderChatTitle(view), renderPinnedBar(view), searchBar]);
    // The detector comes before the check of searchBar so that it also records draws without the
    // bar; reopening then counts as a change. The scroll has to follow setChildren, which puts the
    // bar in place.
    if (filterTabChanged(searchBar, key, state.chatSearchFilter, searchActive) && searchBar) {
      scrollMatchIntoView(searchBar, ".chat-search-filter.is-active");
    }
  }

  function renderSelection({ msgs, selectedKeys, pinnedIds }: ChatView): void {
    const selection = selectedKeys.size > 0 && describeSelection(msgs, selectedKeys, pinnedIds);
    // With nothing selected, selection is false and Object.values(false) is an empty list, so the
    // detector is called without arguments, just as in hideBars.
    if (!selectionChanged(...Object.values(selection))) return;
    fillRegion(chatSelectionBar, selection && renderSelectionBar(selection));
  }

  function renderBars(view: ChatView): void {
    renderTop(view);
    // Requested even while the search is closed, because that draw is what hides and empties its
    // regions.
    aux.mountChatSearchSurface({ ...view, layout });
    renderSelection(view);
  }

  /** The screen empties the other regions itself. */
  function hideBars(): void {
    // Dropping the request makes a module that arrives later skip its draw.
    aux.forgetSearchRequest();
    if (selectionChanged()) fillRegion(chatSelectionBar, false);
  }

  return { renderBars, hideBars };
}
