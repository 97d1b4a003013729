import type { ChatRenderer } from "../../../chat/render-chat";
import type { LazyModule } from "../../../core/async/lazy-module";
import { buildElement } from "../../../core/dom/build-element";
import { setChildren, setText } from "../../../core/dom/reconcile";
import type { AppState } from "../../../core/model/app-state";
import type { ChatTarget } from "../../../core/model/chat-target";
import { getDrawnTarget } from "../../../core/model/state/selected-chat";
import { createChangeDetector } from "../../../core/same-inputs";
import type { Store } from "../../../core/store";

interface ChatRendererLoaderOptions {
  store: Store;
  chatHost: HTMLElement;
  openChat: LazyModule<{ chatRenderer: ChatRenderer }>;
}

/**
 * Stands in for the drawing of a conversation. The first screen never shows one, so its code is fetched
 * right after that screen, while the user signs in.
 */
export function createChatRendererLoader({ store, chatHost, openChat }: ChatRendererLoaderOptions) {
  const standIn = buildElement("div", { class: "msg msg-sys" });
  const openedAnother = createChangeDetector();

  /** A whole store pass, not just a redraw: the effects of opening a chat look at its drawn lines. */
  function drawAgain(): void {
    if (standIn.isConnected) store.notify();
  }

  function renderStandIn(target: ChatTarget | null): void {
    if (target && openedAnother(target.kind, target.id)) openChat.startAfresh();
    if (target) openChat.want(drawAgain);
    setText(standIn, openChat.hasFailed() ? "Не удалось загрузить чат" : "Загрузка…");
    setChildren(chatHost, [target && standIn]);
  }

  function renderChat(state: AppState): void {
    const loaded = openChat.peek();
    if (loaded) loaded.chatRenderer.renderChat(state);
    else renderStandIn(getDrawnTarget(state));
  }

  return {
    renderChat,
    drawRest: () => openChat.peek()?.chatRenderer.drawRest(),
    hideChat: () => openChat.peek()?.chatRenderer.hideChat(),
  };
}

export type ChatRendererLoader = ReturnType<typeof createChatRendererLoader>;
