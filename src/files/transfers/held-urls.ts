import type { AppState } from "../../core/model/app-state";
import { isPlaying, releaseObjectUrl } from "../../core/platform/object-urls";
import type { Store } from "../../core/store";

function urlsOf({ fileTransfers, fileThumbs }: AppState): string[] {
  return [...fileTransfers, ...Object.values(fileThumbs)].flatMap(({ url }) => url ?? []);
}

function isInUse({ modal }: AppState, url: string): boolean {
  return (modal?.kind === "file_viewer" && modal.url === url) || isPlaying(url);
}

/**
 * Frees the memory behind an object URL once no transfer and no thumbnail holds the URL any more. Comparing the state
 * before and after each change catches every way in which a record can go: cleared, replaced, pushed out by newer ones
 * or reset at logout. A file that is still being viewed or played is freed at the first change after that.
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
