/*
 * Supplies the drawing half of the bars that load on demand. The mounting code calls the two
 * returned functions with a full request, and they fill the places it passes in.
 */
import { setChildren, setHidden } from "../../core/dom/reconcile";
import { createPinnedBar } from "../pins/pinned-bar";
import { createSearchFooter } from "../search/search-footer";
import { createSearchResults } from "../search/search-results";
import { type ChatAuxSurface, type ChatSearchSurfaceRequest, fillRegion } from "./aux-mounts";

/** The strips around the conversation that are fetched on demand. They only draw; the chat routes their clicks. */
export function createChatAuxSurface(): ChatAuxSurface {
  // Made once per surface and reused for each request, so whatever these renderers keep lasts
  // between redraws.
  const renderFooter = createSearchFooter();
  const renderResults = createSearchResults();

  function renderSearchDeferredSurface(request: ChatSearchSurfaceRequest): void {
    const { layout, state, searchResultsOpen } = request;
    setHidden(layout.chatSearchResults, !searchResultsOpen);
    // The results come as a list of children, so fillRegion, which takes one element, does not fit
    // here.
    setChildren(layout.chatSearchResults, searchResultsOpen ? renderResults(request) : []);
    fillRegion(layout.chatSearchFooter, state.chatSearchOpen && renderFooter(request));
  }

  return { renderPinnedSurface: createPinnedBar(), renderSearchDeferredSurface };
}
