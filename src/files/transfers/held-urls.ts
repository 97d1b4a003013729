import type { AppState } from "../../core/model/app-state";
import { releaseObjectUrl } from "../../core/platform/object-urls";
import type { Store } from "../../core/store";

function urlsOf({ fileTransfers, fileThumbs }: AppState): string[] {
  return [...fileTransfers, ...Object.values(fileThumbs)].flatMap(({ url }) => url ?? []);
}

function isInUse({ modal }: AppState, url: string): boolean {
  if (modal?.kind === "file_viewer" && modal.url === url) return true;
  const players = document.querySelectorAll<HTMLMediaElement>("audio, video");
  return [...players].some((player) => player.src === url && !player.paused);
}

/**
 * An object URL lives as long as a transfer or a thumbnail holds it. Watching them frees it however it
 * left: cleared, replaced, merged away, cut off the end or reset at logout. One that is still being
 * viewed or played is freed at the first state change after that.
 */
export function installUrlRelease(store: Store): void {
  let seen = store.get();
  const dropped = new Set<string>();

  store.subscribe(() => {
    const state = store.get();
    if (state.fileTransfers !== seen.fileTransfers || state.fileThumbs !== seen.fileThumbs) {
      for (const url of urlsOf(seen)) dropped.add(url);
      seen = state;
      for (const url of urlsOf(seen)) dropped.delete(url);
    }
    for (const url of dropped) {
      if (isInUse(state, url)) continue;
      dropped.delete(url);
      releaseObjectUrl(url);
    }
  });
}
