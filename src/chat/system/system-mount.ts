/*
 * Draws a system line from its plain body and hands the same element to the surface for later.
 */
import { buildElement } from "../../core/dom/build-element";
import type { ChatMessage } from "../../core/model/message";
import { sysMessageSurface } from "../surfaces";
import { renderSysMessageBody } from "./system-body";

/** Complete as drawn; the surface only turns invitations into cards. */
export function mountSysMessage(message: ChatMessage): HTMLElement {
  const mount = buildElement("div", { class: "msg msg-sys" }, [renderSysMessageBody(message)]);
  sysMessageSurface.mount(mount, { draw: (surface) => surface.renderDeferredSysMessageSurface({ mount, message }) });
  return mount;
}
