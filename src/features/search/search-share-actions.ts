/*
 * Formats ticked directory or message hits against the state at the time of the call, then offers
 * the text to the selected chat and copies it only when that returns false.
 */
import type { HistoryHitRef } from "../../core/model/app-actions";
import type { UserSearchResult } from "../../core/model/directory";
import { copyText } from "../../core/platform/clipboard";
import type { Store } from "../../core/store";
import { formatSearchHistoryShareText, formatSearchServerShareText } from "./share-text";

interface SearchShareOptions {
  store: Store;
  tryAppendShareTextToSelected: (text: string) => boolean;
}

/** Passes search hits on as text: into the selected chat's composer, or else to the clipboard. */
export function createSearchShareActions({ store, tryAppendShareTextToSelected }: SearchShareOptions) {
  function share(text: string): void {
    // An empty text, as when every message hit is gone, reaches neither the composer nor the
    // clipboard.
    if (text && !tryAppendShareTextToSelected(text)) void copyText(text);
  }

  return {
    onSearchServerForward: (hits: UserSearchResult[]) => share(formatSearchServerShareText(store.get(), hits)),
    onSearchHistoryForward: (hits: HistoryHitRef[]) => share(formatSearchHistoryShareText(store.get(), hits)),
  };
}
