import type { ShowToast } from "../../../core/appearance/toast-feature";
import { createDebouncer } from "../../../core/async/debounce";
import { closestToTarget } from "../../../core/dom/event-target";
import { getUserAgent, isIosDevice, isIosStandalone, isSafari } from "../../../core/platform/device/device-traits";
import { blobOfObjectUrl } from "../../../core/platform/object-urls";
import { isPageHidden } from "../../../core/platform/tab-probes";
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

/** How Safari itself ends its name. Others on iOS put their own name in, or leave a part out. */
const SAFARI_NAME = /\) Version\/[\d.]+ (?:Mobile\/\w+ )?Safari\/[\d.]+$/;

const canShare = (files: File[]) => "canShare" in navigator && navigator.canShare({ files });

/**
 * On iOS, download links work only in Safari itself. In a home-screen app, the file takes the app's place, with no way
 * back (WebKit bugs 236943 and 275288). Chrome saves one of several files, and a page that another app shows saves none.
 */
export function isSavingBySheet(): boolean {
  if (isIosStandalone()) return true;
  // Asked for a desktop site, a browser on Android may pose as a Mac, too. Its share sheet saves no files.
  const isOnIos = isIosDevice() && isSafari();
  return isOnIos && !SAFARI_NAME.test(getUserAgent()) && canShare([new File(["x"], "x.txt")]);
}

/** Saves files through the system's share sheet, also those of all download links on the page. */
export function createSheetSaver({ store, showToast }: SheetSaverOptions) {
  const gathered: File[] = [];
  const opening = createDebouncer(() => void openSheet(gathered.splice(0)), GATHERING_MS);
  let offered: File[] = [];
  let openSheets = 0;
  let isOfferUnseen = false;

  const isOfferShown = () => store.get().toast?.actions.some(({ id }) => id === OFFER_ID) ?? false;

  /** A notice that was beneath a sheet, or behind another app, is then shown again for its whole time. */
  function followView(): void {
    if (openSheets > 0 || isPageHidden()) isOfferUnseen ||= isOfferShown();
    else if (isOfferUnseen && offered.length > 0) offer([]);
  }

  async function openSheet(files: File[]): Promise<void> {
    openSheets++;
    followView();
    // The user may save a file by its own button while the notice names it.
    offered = offered.filter(({ name, size }) => !files.some((file) => file.name === name && file.size === size));
    if (offered.length === 0 && isOfferShown()) store.set({ toast: null });
    try {
      await navigator.share({ files });
    } catch (error) {
      const wasClosed = error instanceof DOMException && error.name === "AbortError";
      if (!wasClosed) offer(files);
    }
    openSheets--;
    followView();
  }

  /** iOS opens a sheet only soon after a tap. The next one is for all files that the notice names. */
  function offer(late: File[]): void {
    offered = isOfferUnseen || isOfferShown() ? [...offered, ...late] : late;
    const { status } = store.get();
    showToast(`Нажмите «Скачать», чтобы сохранить: ${offered.map(({ name }) => name).join(", ")}`, {
      timeoutMs: OFFER_MS,
      actions: [{ id: OFFER_ID, label: "Скачать", primary: true, onClick: () => void openSheet(offered) }],
    });
    // A toast's text stays as the status, but this one asks for a button that goes with the toast.
    store.set({ status });
    isOfferUnseen = false;
    followView();
  }

  function save(url: string, name: string, askedAt = Date.now()): void {
    const bytes = blobOfObjectUrl(url);
    const files = bytes ? [new File([bytes], name, { type: bytes.type })] : [];
    if (!canShare(files)) {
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
  document.addEventListener("visibilitychange", followView);
  return { save, reset: () => offered.splice(0) };
}
