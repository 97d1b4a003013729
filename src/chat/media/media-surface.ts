// The entry of the lazily loaded media chunk: what fills the mounts of albums and voice players.

import { type AlbumContent, fillAlbumLine } from "../album/album-line";
import type { VoicePlayerOptions } from "../voice/voice-controls";
import { renderVoicePlayer } from "../voice/voice-player";

export function renderDeferredAlbumLineSurface({ mount, ...album }: AlbumContent & { mount: HTMLElement }): void {
  mount.classList.remove("msg-album-loading");
  fillAlbumLine(mount, album);
}

export function renderDeferredVoicePlayerSurface({ mount, opts }: { mount: HTMLElement; opts: VoicePlayerOptions }) {
  mount.replaceChildren(renderVoicePlayer(opts));
}
