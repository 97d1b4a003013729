import type { ShowToast } from "../../../core/appearance/toast-feature";
import { createDebouncer } from "../../../core/async/debounce";
import { closestToTarget } from "../../../core/dom/event-target";
import { blobOfObjectUrl } from "../../../core/platform/object-urls";
import type { Store } from "../../../core/store";
import { reportUnsavedFile } from "./browser-download";

/** How long after its tap a file opens the sheet by itself. Later, that would come over what the user is doing by then. */
const TAP_LIFE_MS = 4000;
/** Selected files that are on the device come one right after the other. */
const GATHERING_MS = 100;
const OFFER_ID = "file-save";
const OFFER_MS = 15_000;

interface SheetSaverOptions {
  store: Store;
  showToast: ShowToast;
}

/**
 * For an iPhone's home-screen app, where a download link would put the file in the app's place, with no way back. The
 * system's share sheet saves the files instead, also those of all download links on the page.
 */
export function createSheetSaver({ store, showToast }: SheetSaverOptions) {
  const gathered: File[] = [];
  const opening = createDebouncer(() => void openSheet(gathered.splice(0)), GATHERING_MS);
  const offered: File[] = [];

  async function openSheet(files: File[]): Promise<void> {
    try {
      await navigator.share({ files });
    } catch (error) {
      const wasClosed = error instanceof DOMException && error.name === "AbortError";
      if (!wasClosed) offer(files);
    }
  }

  /** iOS opens a sheet only soon after a tap. The next one is for all files that the notice names. */
  function offer(late: File[]): void {
    const isShown = store.get().toast?.actions.some(({ id }) => id === OFFER_ID);
    if (!isShown) offered.length = 0;
    offered.push(...late);
    const { status } = store.get();
    showToast(`Нажмите «Скачать», чтобы сохранить: ${offered.map(({ name }) => name).join(", ")}`, {
      timeoutMs: OFFER_MS,
      actions: [{ id: OFFER_ID, label: "Скачать", primary: true, onClick: () => void openSheet(offered.splice(0)) }],
    });
    // A toast's text stays as the status, but this one asks for a button that goes with the toast.
    store.set({ status });
  }

  function save(url: string, name: string, askedAt = Date.now()): void {
    const bytes = blobOfObjectUrl(url);
    const files = bytes ? [new File([bytes], name, { type: bytes.type })] : [];
    if (!("canShare" in navigator && navigator.canShare({ files }))) {
      reportUnsavedFile(store, name);
    } else if (Date.now() - askedAt > TAP_LIFE_MS) {
      offer(files);
    } else {
      gathered.push(...files);
      opening.schedule();
    }
  }

  function saveLinked(event: MouseEvent): void {
    const link = closestToTarget(event, "a[download]");
    if (event.defaultPrevented || !(link instanceof HTMLAnchorElement)) return;
    event.preventDefault();
    save(link.href, link.download);
  }

  window.addEventListener("click", saveLinked);
  return { save, reset: () => offered.splice(0) };
}
