import type { AppState } from "../../core/model/app-state";
import type { FileTransfer } from "../../core/model/files";
import { releaseObjectUrl } from "../../core/platform/object-urls";
import type { Store } from "../../core/store";

function urlsOf(transfers: readonly FileTransfer[]): string[] {
  return transfers.flatMap(({ url }) => url ?? []);
}

function isInUse({ modal }: AppState, url: string): boolean {
  if (modal?.kind === "file_viewer" && modal.url === url) return true;
  const players = document.querySelectorAll<HTMLMediaElement>("audio, video");
  return [...players].some((player) => player.src === url && !player.paused);
}

/**
 * A transfer's object URL lives as long as a record holds it. Watching the list frees it however it
 * left: cleared, replaced, merged away, cut off the end or reset at logout. One that is still being
 * viewed or played is freed at the first state change after that.
 */
export function installTransferUrlRelease(store: Store): void {
  let transfers = store.get().fileTransfers;
  const dropped = new Set<string>();

  store.subscribe(() => {
    const state = store.get();
    if (state.fileTransfers !== transfers) {
      for (const url of urlsOf(transfers)) dropped.add(url);
      transfers = state.fileTransfers;
      for (const url of urlsOf(transfers)) dropped.delete(url);
    }
    for (const url of dropped) {
      if (isInUse(state, url)) continue;
      dropped.delete(url);
      releaseObjectUrl(url);
    }
  });
}
