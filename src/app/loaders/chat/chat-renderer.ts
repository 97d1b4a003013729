import type { ChatRenderer } from "../../../chat/render-chat";
import { lazyModule } from "../../../core/async/lazy-module";
import { buildElement } from "../../../core/dom/build-element";
import { setChildren, setText } from "../../../core/dom/reconcile";
import type { AppState } from "../../../core/model/app-state";
import { getDrawnTarget } from "../../../core/model/state/selected-chat";
import { recoverFromLazyImportError } from "../../../core/platform/updates/lazy-import-recovery";
import type { Store } from "../../../core/store";

interface ChatRendererLoaderOptions {
  store: Store;
  chatHost: HTMLElement;
  fetchRenderer: () => Promise<ChatRenderer>;
}

/**
 * Stands in for the drawing of a conversation. The first screen never shows one, so its code is fetched
 * right after that screen, while the client connects and signs in.
 */
export function createChatRendererLoader({ store, chatHost, fetchRenderer }: ChatRendererLoaderOptions) {
  const standIn = buildElement("div", { class: "msg msg-sys" }, ["Загрузка чата…"]);

  const renderer = lazyModule(fetchRenderer, {
    onError(error) {
      setText(standIn, "Не удалось загрузить чат");
      recoverFromLazyImportError(error, "chat_renderer");
    },
  });

  /** A whole store pass, not just a redraw: the effects of opening a chat look at its drawn lines. */
  function replaceStandIn(): void {
    if (standIn.isConnected) store.set({});
  }

  function renderChat(state: AppState): void {
    const loaded = renderer.peek();
    const waiting = !loaded && getDrawnTarget(state) !== null;
    if (loaded) loaded.renderChat(state);
    else setChildren(chatHost, [waiting && standIn]);
    if (waiting) renderer.whenLoaded(replaceStandIn);
  }

  return { renderChat, hideChat: () => renderer.peek()?.hideChat(), preload: renderer.preload };
}

export type ChatRendererLoader = ReturnType<typeof createChatRendererLoader>;
