// Progress is the most frequent change during a transfer, so it never rebuilds a line: whatever shows it
// names its transfer in `data-progress-of` and is written to in place.

import { buildElement } from "../../core/dom/build-element";
import { setAttribute, setText } from "../../core/dom/reconcile";
import { formatTransferProgress, isTransferActive, transferPercent } from "../../core/format/files/transfer-status";
import type { FileTransfer } from "../../core/model/files";
import { sameInputs } from "../../core/same-inputs";

/**
 * Used for a new bar and for later updates alike, so both end up with the same values. The width
 * of the fill follows a CSS variable on the inner element, and the attributes tell the same to
 * screen readers and the tooltip.
 */
function showProgress(bar: Element, transfer: FileTransfer): void {
  const percent = transferPercent(transfer);
  const label = formatTransferProgress(transfer);
  setAttribute(bar, "aria-valuenow", String(percent));
  setAttribute(bar, "aria-label", label);
  setAttribute(bar, "title", label);
  bar.querySelector<HTMLElement>(".file-progress-candy")?.style.setProperty("--file-progress", `${percent}%`);
}

/**
 * A transfer that isn't running gives null, so callers can place the result without asking first.
 */
function renderProgressBar(tag: "span" | "div", className: string, transfer: FileTransfer | null): HTMLElement | null {
  if (!transfer || !isTransferActive(transfer)) return null;
  const bar = buildElement(
    tag,
    {
      class: className,
      role: "progressbar",
      "aria-valuemin": 0,
      "aria-valuemax": 100,
      "data-progress-of": transfer.localId,
    },
    [buildElement("span", { class: "file-progress-candy", "aria-hidden": true })],
  );
  // Comes after building, because it looks for the inner element that it has to fill.
  showProgress(bar, transfer);
  return bar;
}

export function renderMediaProgress(transfer: FileTransfer | null): HTMLElement | null {
  return renderProgressBar("span", "chat-media-progress", transfer);
}

export function renderFileProgress(transfer: FileTransfer | null): HTMLElement | null {
  return renderProgressBar("div", "file-progress", transfer);
}

/** Brings the bars and state chips inside `root` up to date. */
export function patchTransferProgress(root: Element, transfers: readonly FileTransfer[]): void {
  // Finished and failed transfers are left out: their row needs other words and buttons, which
  // writing in place can't give.
  const active = new Map(transfers.filter(isTransferActive).map((transfer) => [transfer.localId, transfer]));
  if (active.size === 0) return;
  for (const indicator of root.querySelectorAll<HTMLElement>("[data-progress-of]")) {
    const transfer = active.get(indicator.dataset.progressOf ?? "");
    if (!transfer) continue;
    // A chip shows the progress as its text, a bar as its width and labels. Replacing the text of
    // a bar would remove the element that draws the fill.
    if (indicator.classList.contains("file-chip")) setText(indicator, formatTransferProgress(transfer));
    else showProgress(indicator, transfer);
  }
}

/**
 * Lists what a line shows of a transfer apart from its progress, in a fixed order so that two
 * lists can be compared item by item. Missing values become empty texts and the recipients are
 * joined, since two arrays with equal content are not the same value.
 */
export function withoutProgress(transfer: FileTransfer): unknown[] {
  const { id, name, size, direction, peer, room, status, error, url, mime, acceptedBy, receivedBy } = transfer;
  const optional = [id, room, error, url, mime, acceptedBy?.join(), receivedBy?.join()].map((text) => text ?? "");
  // The last item is `true` for as long as the transfer runs, so 10% and 60% compare as equal.
  // Once it stops, the percentage takes that place, so going from running to 100 counts as a real
  // change.
  return [name, size, direction, peer, status, ...optional, isTransferActive(transfer) || transferPercent(transfer)];
}

/** Whether two lists differ in nothing but how far their running transfers have come. */
export function isProgressOnlyTransferChange(before: readonly FileTransfer[], after: readonly FileTransfer[]): boolean {
  // Transfers are matched by local id. A map smaller than its list reveals a repeated id, and an
  // empty id can't tell transfers apart, so in both cases the answer is no. So it is when the
  // number of transfers has changed.
  const known = new Map(before.map((transfer) => [transfer.localId, transfer]));
  if (known.size !== before.length || before.length !== after.length || known.has("")) return false;
  return after.every((transfer) => {
    const was = known.get(transfer.localId);
    // The same object needs no comparison, which spares the work for transfers that weren't
    // touched. An id that wasn't there before is a new transfer, so the answer is no.
    return was === transfer || (was !== undefined && sameInputs(withoutProgress(was), withoutProgress(transfer)));
  });
}
