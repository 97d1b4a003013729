// The pinned bar and the search footer and results are drawn by a module that is loaded on demand.
// Until it is here their places show a text; when it comes, it draws the latest request of each kind.

import { buildElement } from "../../core/dom/build-element";
import { setChildren, setHidden } from "../../core/dom/reconcile";
import type { AppLayout } from "../../core/layout/app-layout";
import type { ChatMessage } from "../../core/model/message";
import type { ChatState } from "../chat-view";
import { createSurface } from "../surfaces";

export interface PinnedBarRequest {
  /** The same element at every redraw. */
  mount: HTMLElement;
  msgs: readonly ChatMessage[];
  /** Never empty: without pins, or with the bar hidden, nothing is asked for. */
  pinnedIds: readonly number[];
  activeRaw: number | null;
}

/** Made only while the chat is on show, which it also is under a context menu. */
export interface ChatSearchSurfaceRequest {
  layout: Pick<AppLayout, "chatSearchFooter" | "chatSearchResults">;
  state: ChatState;
  msgs: readonly ChatMessage[];
  hits: readonly number[];
  activePos: number;
  searchResultsOpen: boolean;
  mobileUi: boolean;
}

export interface ChatAuxSurface {
  renderPinnedSurface(request: PinnedBarRequest): void;
  renderSearchDeferredSurface(request: ChatSearchSurfaceRequest): void;
}

function renderStatus(className: string, text: string): HTMLElement {
  return buildElement("div", { class: className, role: "status", "aria-live": "polite" }, [text]);
}

/** Shows the region with this content, or hides and empties it. */
export function fillRegion(region: Element, content: HTMLElement | false): void {
  setHidden(region, !content);
  setChildren(region, [content]);
}

function renderPinnedLoading(mount: HTMLElement, text: string): void {
  setChildren(mount, [renderStatus("chat-pinned chat-pinned-loading", text)]);
}

function renderChatSearchLoading({ layout, state, searchResultsOpen }: ChatSearchSurfaceRequest, text: string): void {
  const footerClass = "chat-search-footer-row chat-search-footer-loading";
  fillRegion(layout.chatSearchFooter, state.chatSearchOpen && renderStatus(footerClass, text));
  fillRegion(layout.chatSearchResults, searchResultsOpen && renderStatus("chat-search-results-empty", text));
}

export function createAuxMounts(fetchSurface: () => Promise<ChatAuxSurface>) {
  const surface = createSurface(fetchSurface);
  const pinnedMount = buildElement("div", { class: "chat-pinned-deferred-mount" });
  const closeButton = buildElement(
    "button",
    {
      class: "btn btn-icon chat-search-close",
      type: "button",
      "data-action": "chat-search-close",
      "aria-label": "Закрыть поиск",
    },
    ["×"],
  );
  let latestSearch: ChatSearchSurfaceRequest | null = null;

  function mountPinnedBar(request: Omit<PinnedBarRequest, "mount">): HTMLElement {
    surface.mount(pinnedMount, {
      draw: (module) => module.renderPinnedSurface({ ...request, mount: pinnedMount }),
      drawStandIn: (failed) =>
        renderPinnedLoading(pinnedMount, failed ? "Не удалось загрузить закреп" : "Загрузка закрепа..."),
    });
    return pinnedMount;
  }

  function mountChatSearchSurface(request: ChatSearchSurfaceRequest): void {
    const footer = request.layout.chatSearchFooter;
    latestSearch = request;

    function drawIfLatest(draw: () => void): void {
      if (latestSearch !== request) return;
      draw();
      // Without a keyboard there is no Esc, and without the search bar nothing else would close the search.
      if (!request.mobileUi || !request.state.chatSearchOpen) closeButton.remove();
      else if (!closeButton.isConnected) footer.append(closeButton);
    }

    surface.mount(footer, {
      draw: (module) => drawIfLatest(() => module.renderSearchDeferredSurface(request)),
      drawStandIn: (failed) => {
        const text = failed ? "Не удалось загрузить поиск" : "Загрузка поиска...";
        drawIfLatest(() => renderChatSearchLoading(request, text));
      },
    });
  }

  /** The search regions never leave the page, so a late module has to be told that the chat is gone. */
  function forgetSearchRequest(): void {
    latestSearch = null;
  }

  return { mountPinnedBar, mountChatSearchSurface, forgetSearchRequest, loadChatAuxSurface: surface.load };
}

export type AuxMounts = ReturnType<typeof createAuxMounts>;
