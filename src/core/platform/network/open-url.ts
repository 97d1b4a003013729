/** Answers the tab, or null when the browser refused one. The new page gets no opener and no referrer. */
export function openNewTab(url: string): Window | null {
  const address = url.trim();
  return address ? openDetached(address, "_blank") : null;
}

/** Answers whether a tab opened. */
export function openUrlInNewTab(url: string): boolean {
  return openNewTab(url) !== null;
}

/** Opens the address outside the app, or in this page when that is refused. */
export function openSystemUrl(url: string): void {
  if (openDetached(url, "_system")) return;
  try {
    location.assign(url);
  } catch {
    // There is no third way to open it.
  }
}

/**
 * A window opened with "noopener" is never handed back, so success would look like a blocked pop-up.
 * A blank one is handed back, and can be cut loose before it goes anywhere.
 */
function openDetached(url: string, target: string): Window | null {
  let tab: Window | null = null;
  try {
    tab = window.open("", target);
    if (!tab) return null;
    tab.opener = null;
    followWithoutReferrer(tab.document, new URL(url, location.href).href);
    return tab;
  } catch {
    tab?.close();
    return null;
  }
}

/** Assigning to the tab's location would send this page as the referrer; a link can be told not to. */
function followWithoutReferrer(page: Document, url: string): void {
  const link = page.createElement("a");
  link.href = url;
  link.rel = "noreferrer";
  page.body.append(link);
  link.click();
}
