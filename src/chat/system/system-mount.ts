import { buildElement } from "../../core/dom/build-element";
import { withUserNamed } from "../../core/format/labels";
import type { ChatMessage } from "../../core/model/message";
import { sysMessageSurface } from "../surfaces";
import { renderSysMessageBody } from "./system-body";

/** Complete as drawn; the surface only turns invitations into cards. */
export function mountSysMessage(stored: ChatMessage, sender: string): HTMLElement {
  const message = { ...stored, text: withUserNamed(stored.text, stored.from, sender) };
  const mount = buildElement("div", { class: "msg msg-sys" }, [renderSysMessageBody(message)]);
  sysMessageSurface.mount(mount, {
    draw: (surface) => surface.renderDeferredSysMessageSurface({ mount, message, sender }),
  });
  return mount;
}
