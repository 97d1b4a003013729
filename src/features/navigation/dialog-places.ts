import { holdsWork, openDialogs, placeOnShow, withPlaceLeft } from "../../core/model/state/dialogs";
import { protectLiveWork } from "../../core/platform/updates/live-work";
import type { Store } from "../../core/store";

/** Lets dialogs go and come with the user. Subscribes first, so that nobody else sees one in the wrong place. */
export function keepDialogsInPlace(store: Store): void {
  let place = placeOnShow(store.get());
  store.subscribe(() => {
    const left = place;
    place = placeOnShow(store.get());
    if (place === left) return;
    const settled = withPlaceLeft(store.get(), left);
    if (settled !== store.get()) store.set(() => settled);
  });
  protectLiveWork(() => openDialogs(store.get()).some(holdsWork));
}
