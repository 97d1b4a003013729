import { buildElement } from "../../core/dom/build-element";
import { chatMediaSurface } from "../surfaces";
import { buildVoiceControls, type VoicePlayerOptions } from "./voice-controls";

function renderVoicePlaceholder({ fileId }: VoicePlayerOptions, label: string): HTMLElement {
  const className = "chat-voice chat-voice-placeholder chat-voice-loading";
  return buildVoiceControls(fileId, label, { class: className, role: "status", "aria-live": "polite" }).root;
}

export function mountVoicePlayer(opts: VoicePlayerOptions): HTMLElement {
  const mount = buildElement("div", { class: "chat-deferred-media-mount chat-deferred-voice-mount" });
  chatMediaSurface.mount(mount, {
    draw: (surface) => surface.renderDeferredVoicePlayerSurface({ mount, opts }),
    // Replacing the children lets a second call turn the loading text into the failure text
    // without stacking two placeholders.
    drawStandIn: (failed) => {
      mount.replaceChildren(renderVoicePlaceholder(opts, failed ? "Не удалось загрузить аудио" : "Загрузка аудио..."));
    },
  });
  return mount;
}
