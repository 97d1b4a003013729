import type { ChatRenderer } from "../../../chat/render-chat";
import { buildElement } from "../../../core/dom/build-element";
import { createChangeDetector, setChildren, setText } from "../../../core/dom/reconcile";
import type { AppState } from "../../../core/model/app-state";
import type { ChatTarget } from "../../../core/model/chat-target";
import { getDrawnTarget } from "../../../core/model/state/selected-chat";
import { recoverableModule } from "../../../core/platform/updates/lazy-import-recovery";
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
  const standIn = buildElement("div", { class: "msg msg-sys" });
  const renderer = recoverableModule("chat_renderer", fetchRenderer);
  const openedAnother = createChangeDetector();

  /** A whole store pass, not just a redraw: the effects of opening a chat look at its drawn lines. */
  function drawAgain(): void {
    if (standIn.isConnected) store.set({});
  }

  function renderStandIn(target: ChatTarget | null): void {
    if (target && openedAnother(target.kind, target.id)) renderer.startAfresh();
    if (target) renderer.want(drawAgain);
    setText(standIn, renderer.hasFailed() ? "Не удалось загрузить чат" : "Загрузка чата…");
    setChildren(chatHost, [target && standIn]);
  }

  function renderChat(state: AppState): void {
    const loaded = renderer.peek();
    if (loaded) loaded.renderChat(state);
    else renderStandIn(getDrawnTarget(state));
  }

  return { renderChat, hideChat: () => renderer.peek()?.hideChat(), preload: renderer.preload };
}

export type ChatRendererLoader = ReturnType<typeof createChatRendererLoader>;
