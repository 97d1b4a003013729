/*
 * Builds the two lists of the files page, incoming offers and transfers. Each card is made once
 * and returns its element with a `draw` that brings it in line with a given state. Rows come from
 * caches keyed by offer or transfer, together with the inputs they depend on, and are swept after
 * each drawing. In the transfers card, drawing a row may start reading a preview, and its arrival
 * schedules another `draw` with the last state seen.
 */
import { createDebouncer } from "../../core/async/debounce";
import { buildBlock, buildElement } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { createElementCache, setChildren, setDisabled, setText } from "../../core/dom/reconcile";
import { joinDetails } from "../../core/format/details";
import { formatTransferGroupTime } from "../../core/format/files/transfer-time";
import type { AppState } from "../../core/model/app-state";
import { type FileTransfer, hasTerminalTransfers } from "../../core/model/files";
import { filesPeerName, type OfferAnswers, renderOfferRow, renderTransferRow, roomLabel } from "./file-rows";
import { renderCard, renderEmpty, renderSectionTitle } from "./page-parts";
import { groupTransfers, type TransferGroup, transferGroupTitle } from "./transfer-groups";
import { createTransferPreviews } from "./transfer-previews";

function createCountedHead(title: string) {
  const count = buildElement("span", { class: "badge badge-muted files-count" });
  return { count, element: buildBlock("files-section-head", renderSectionTitle(title), count) };
}

export function createOffersCard(answers: OfferAnswers) {
  const head = createCountedHead("Входящие предложения");
  const list = buildBlock("files-list");
  const empty = renderEmpty("Нет входящих файлов", "Когда вам отправят файл, он появится здесь");
  const kept = createElementCache();

  // `renderOfferRow` gets the whole state, but the cache is told only of the offer, the groups and
  // the boards. If a row comes to show more of the state, that part must be added to the inputs,
  // or a kept row would go stale.
  function draw(state: AppState): void {
    const rows = state.fileOffersIn.map((offer) =>
      kept.get(offer.id, [offer, state.groups, state.boards], () => renderOfferRow(state, offer, answers)),
    );
    kept.sweep();
    setText(head.count, String(rows.length));
    setChildren(list, rows.length > 0 ? rows : [empty]);
  }

  return { element: renderCard(head.element, list), draw };
}

/**
 * Hands out the parts along with the whole, so that a kept frame can be given new texts and rows
 * without being built again.
 */
function createGroupFrame() {
  const [title, meta, list] = [
    buildBlock("files-group-title"),
    buildBlock("files-group-meta ellipsis"),
    buildBlock("files-group-list"),
  ];
  return { title, meta, list, element: buildBlock("files-group", buildBlock("files-group-head", title, meta), list) };
}

export function createTransfersCard(onClearCompleted: () => void) {
  const head = createCountedHead("Передачи");
  const clear = buildButton("btn btn-small", "Очистить завершенные", onClearCompleted);
  const list = buildBlock("files-list");
  const empty = renderEmpty("Нет передач", "Отправьте файл через «Скрепку» в чате или выберите адресата выше");
  const frames = createElementCache<ReturnType<typeof createGroupFrame>>();
  const rows = createElementCache();
  let drawnState: AppState | null = null;
  // Reads `drawnState` when it runs, not when it was scheduled, so a late preview does not bring
  // an older list back. Before the first `draw` there is nothing to redraw.
  const redraw = createDebouncer(() => drawnState && draw(drawnState));
  const previews = createTransferPreviews(() => redraw.scheduleOnce());

  function drawRow(state: AppState, transfer: FileTransfer): HTMLElement {
    const cachedUrl = previews.urlFor(state.selfId, transfer);
    // The preview's address is among the inputs because it changes from null to a URL while the
    // transfer itself stays the same.
    const inputs = [transfer, cachedUrl, state.profiles[transfer.peer], state.groups, state.boards];
    return rows.get(transfer.localId, inputs, () => renderTransferRow(state, transfer, cachedUrl));
  }

  // The frame has no inputs, so its title, details and rows are set on each drawing. With items d,
  // c, b, a it is kept under a, and it stays the same frame when e arrives at the front.
  function renderTransferGroup(state: AppState, group: TransferGroup): HTMLElement {
    // Named by its oldest transfer, so that a newer one joins the frame that is already there.
    const frame = frames.get(group.items.at(-1)?.localId ?? group.key, [], createGroupFrame);
    const party = group.room ? roomLabel(state, group.room) : filesPeerName(state, group.peer);
    setText(frame.title, transferGroupTitle(group));
    setText(frame.meta, joinDetails(party, formatTransferGroupTime(group.ts)));
    const drawn = group.items.map((transfer) => drawRow(state, transfer));
    setChildren(frame.list, drawn);
    return frame.element;
  }

  function draw(state: AppState): void {
    const { fileTransfers } = state;
    // Stored before the rows are drawn, since drawing them may start the reads that lead to the
    // next redraw.
    drawnState = state;
    const groups = groupTransfers(fileTransfers).map((group) => renderTransferGroup(state, group));
    setChildren(list, groups.length > 0 ? groups : [empty]);
    // Sweeping comes after the groups are drawn, because drawing is what asks the caches for the
    // frames and rows still in use.
    frames.sweep();
    rows.sweep();
    // The list has been replaced by now, so rows of transfers that are gone no longer show the
    // addresses released here.
    previews.revokeStalePreviews(fileTransfers);
    setText(head.count, String(fileTransfers.length));
    setDisabled(clear, !hasTerminalTransfers(fileTransfers));
  }

  return { element: renderCard(buildBlock("files-header", head.element, clear), list), draw };
}
