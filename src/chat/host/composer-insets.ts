/*
 * Measures the composer and the search footer and publishes their heights as two custom properties
 * on the chat's parent. Chat redraws, changes of the phone query and size changes of four observed
 * elements all ask for the same once-per-frame update, and a size change also calls onResize.
 */
import { oncePerFrame } from "../../core/async/next-frame";
import type { AppLayout } from "../../core/layout/app-layout";
import { listenMediaQueryChange, matchesMedia } from "../../core/platform/device/media-query";
import { CHAT_RENDERED_EVENT } from "../scroll/viewport-runtime";

const PHONE_QUERY = "(max-width: 600px) and (pointer: coarse)";

function heightOf(element: Element): number {
  return Math.round(element.getBoundingClientRect().height);
}

/** On phones, tells the style sheets how much of the chat column the composer and the search footer take. */
export function installComposerInsets(layout: AppLayout, onResize: () => void): void {
  const { chat, chatHost, inputWrap, chatSearchFooter } = layout;

  function write(name: string, px: number | null): void {
    const style = chat.parentElement?.style;
    const value = px === null ? "" : `${px}px`;
    // An empty value removes the property, so off phones the style sheets fall back to their own
    // defaults. The comparison avoids writes that would change nothing.
    if (style?.getPropertyValue(name) !== value) style?.setProperty(name, value);
  }

  const update = oncePerFrame(() => {
    const composerPx = matchesMedia(PHONE_QUERY) ? heightOf(inputWrap) : null;
    const insetPx = composerPx === null ? null : composerPx + heightOf(chatSearchFooter);
    write("--chat-composer-h", composerPx);
    write("--chat-bottom-inset", insetPx);
  });

  update.schedule();
  listenMediaQueryChange(PHONE_QUERY, update.schedule);
  chatHost.addEventListener(CHAT_RENDERED_EVENT, update.schedule);
  // Without ResizeObserver, redraws and query changes still update the insets, but onResize is not
  // called from here.
  if (typeof ResizeObserver !== "function") return;
  const observer = new ResizeObserver(() => {
    update.schedule();
    onResize();
  });
  for (const element of [chatHost, chat, inputWrap, chatSearchFooter]) observer.observe(element);
}
