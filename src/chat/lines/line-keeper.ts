import { createElementCache } from "../../core/dom/reconcile";
import { sameInputs } from "../../core/same-inputs";
import { getLatestPlayer } from "../voice/voice-playback";

/** A line as data: while its key and inputs stay the same, so does its element. */
export interface LineModel {
  key: string | number;
  inputs: readonly unknown[];
  build: () => HTMLElement;
  /** Index of the line's first message. It is no input: an older page moves every index and changes no line. */
  index?: number;
  /** What changes with the neighbours or the search. It is written onto the element, which stays. */
  marks?: { inputs: readonly unknown[]; apply: (element: HTMLElement) => void };
}

interface DrawnLine {
  model: LineModel;
  element: HTMLElement;
}

interface Slot {
  chatKey: string;
  drawn?: DrawnLine;
}

const INDEX_ATTRIBUTES = ["data-msg-idx", "data-msg-group-start", "data-msg-group-end"];

function shiftIndexes(line: HTMLElement, delta: number): void {
  for (const element of [line, ...line.querySelectorAll("[data-msg-idx]")]) {
    for (const name of INDEX_ATTRIBUTES) {
      const index = element.getAttribute(name);
      if (index !== null) element.setAttribute(name, String(Number(index) + delta));
    }
  }
}

function findPlayer(line: HTMLElement) {
  const player = line.querySelector<HTMLElement>(".chat-voice, .chat-file-video");
  // The sound of a voice that plays lies outside its player.
  return player && { player, url: player instanceof HTMLVideoElement ? player.src : player.dataset.voiceUrl };
}

/**
 * Moves the player of a redrawn line into its successor. Browsers pause a removed media element only
 * once the running script has ended, so one that is back on the page by then plays on.
 */
function handOverPlayer(from: HTMLElement, to: HTMLElement): void {
  const [live, fresh] = [findPlayer(from), findPlayer(to)];
  if (!live?.url || live.url !== fresh?.url) return;
  const { player } = live;
  const poster = fresh.player.getAttribute("poster");
  if (poster) player.setAttribute("poster", poster);
  fresh.player.replaceWith(player);
  if (player instanceof HTMLVideoElement && !player.paused)
    player.closest(".chat-file-preview")?.setAttribute("data-video-state", "playing");
}

function isSameFile({ fileId, localId }: DOMStringMap, other: DOMStringMap): boolean {
  return fileId && other.fileId ? fileId === other.fileId : localId !== undefined && localId === other.localId;
}

/**
 * Moves the pictures of a redrawn line into its successor. A new element would stay empty until it had decoded the
 * picture once more, and a photo that is being sent is redrawn at every step of its way. If the preview has got another
 * address meanwhile, the old picture stays until the new one can be shown.
 */
function handOverPictures(from: HTMLElement, to: HTMLElement): void {
  const previews = [...to.querySelectorAll<HTMLElement>(".chat-file-preview")];
  for (const preview of from.querySelectorAll<HTMLElement>(".chat-file-preview")) {
    const live = preview.querySelector("img");
    const fresh = previews.find(({ dataset }) => isSameFile(preview.dataset, dataset))?.querySelector("img");
    if (!live || !fresh?.src) continue;
    if (live.src !== fresh.src) live.src = fresh.src;
    fresh.replaceWith(live);
  }
}

/** The node that stands in `to` where `node` stands in `from`; none if its text is another. */
function findCounterpart(node: Node, from: Node, to: Node): Node | undefined {
  if (node === from) return to;
  const { parentNode } = node;
  if (!parentNode) return undefined;
  const siblings: Node[] = [...parentNode.childNodes];
  const counterpart = findCounterpart(parentNode, from, to)?.childNodes[siblings.indexOf(node)];
  return counterpart?.nodeValue === node.nodeValue ? counterpart : undefined;
}

/** An element may have lost children, such as its reactions. */
function offsetWithin(node: Node, offset: number): number {
  return node instanceof Text ? offset : Math.min(offset, node.childNodes.length);
}

/** Puts the successor of a line on the page at once if text is selected in the line, and selects the same text there. */
function handOverSelection(from: HTMLElement, to: HTMLElement): void {
  const selection = getSelection();
  if (!selection || selection.isCollapsed) return;
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
  const [anchor, focus] = [anchorNode, focusNode].map((node) =>
    node && from.contains(node) ? findCounterpart(node, from, to) : node,
  );
  if (!anchor || !focus || (anchor === anchorNode && focus === focusNode)) return;
  from.replaceWith(to);
  selection.setBaseAndExtent(anchor, offsetWithin(anchor, anchorOffset), focus, offsetWithin(focus, focusOffset));
}

function drawLine(model: LineModel, drawn: DrawnLine | undefined): HTMLElement {
  const delta = (model.index ?? 0) - (drawn?.model.index ?? 0);
  if (drawn && delta !== 0) shiftIndexes(drawn.element, delta);
  if (drawn && sameInputs(drawn.model.inputs, model.inputs)) {
    if (model.marks && !sameInputs(drawn.model.marks?.inputs, model.marks.inputs)) model.marks.apply(drawn.element);
    return drawn.element;
  }
  const element = model.build();
  model.marks?.apply(element);
  if (drawn) {
    handOverPlayer(drawn.element, element);
    handOverPictures(drawn.element, element);
    handOverSelection(drawn.element, element);
  }
  return element;
}

/** Keeps the elements of a chat's lines, and builds only those that are new or have changed. */
export function createLineKeeper() {
  const slots = createElementCache<Slot>();
  const slotOfLine = new WeakMap<Element, Slot>();

  /**
   * A voice note plays on when its line leaves the page, and one that was paused keeps its place. The line comes back as it
   * was, with its player.
   */
  function findPlayerSlot(chatKey: string, key: LineModel["key"]): Slot | undefined {
    const line = getLatestPlayer()?.closest(".msg");
    const slot = line ? slotOfLine.get(line) : undefined;
    return slot?.chatKey === chatKey && slot.drawn?.model.key === key ? slot : undefined;
  }

  function drawLines(chatKey: string, models: readonly LineModel[]): HTMLElement[] {
    const elements = models.map((model) => {
      const slot = slots.get(model.key, [chatKey], () => findPlayerSlot(chatKey, model.key) ?? { chatKey });
      const element = drawLine(model, slot.drawn);
      if (element !== slot.drawn?.element) slotOfLine.set(element, slot);
      slot.drawn = { model, element };
      return element;
    });
    slots.sweep();
    return elements;
  }

  /** The line that has taken the place of this one, if it was built anew. */
  const findLatest = (line: Element): Element => slotOfLine.get(line)?.drawn?.element ?? line;

  return { drawLines, findLatest };
}
