// An element whose inputs are unchanged stays the same element, where it is: that keeps focus, caret,
// selection, playback and half-finished clicks alive. These are the tools for drawing that way.

import { type Inputs, sameInputs } from "../same-inputs";

/** Enough for the people who take turns in one stretch of a chat. */
const ORIGINALS_KEPT = 8;

/**
 * For a piece that repeats line after line: copying it is far cheaper than building it again.
 * It must depend on its arguments alone and have no listeners, which a copy would lose.
 */
export function buildByCopying<Args extends Inputs>(build: (...args: Args) => HTMLElement) {
  let originals: { args: Args; element: HTMLElement }[] = [];
  return (...args: Args): HTMLElement => {
    let original = originals.find((kept) => sameInputs(kept.args, args));
    if (!original) {
      original = { args, element: build(...args) };
      originals = [original, ...originals].slice(0, ORIGINALS_KEPT);
    }
    return document.importNode(original.element, true);
  };
}

/** Elements of a list, kept by key for as long as their inputs are unchanged and they are still drawn. */
export function createElementCache<Item = HTMLElement>() {
  let kept = new Map<string | number, { inputs: Inputs; item: Item }>();
  let used: typeof kept = new Map();

  function get(key: string | number, inputs: Inputs, build: () => Item): Item {
    const known = kept.get(key);
    // A key asked for twice in one pass gets a second element: one node cannot stand in two places.
    if (used.has(key)) return build();
    const entry = known && sameInputs(known.inputs, inputs) ? known : { inputs, item: build() };
    used.set(key, entry);
    return entry.item;
  }

  /** Ends a drawing pass: forgets whatever it did not ask for. */
  function sweep(): void {
    kept = used;
    used = new Map();
  }

  return { get, sweep };
}

function hasChildren(parent: Element, children: readonly (Node | null | undefined | false)[]): boolean {
  let next = parent.firstChild;
  for (const child of children) {
    if (!child) continue;
    if (child !== next) return false;
    next = next.nextSibling;
  }
  return next === null;
}

/** Makes `children` the parent's children while leaving those already in place untouched. */
export function setChildren(parent: Element, children: readonly (Node | null | undefined | false)[]): void {
  if (hasChildren(parent, children)) return;
  const wanted = new Set(children);
  const unwanted: ChildNode[] = [];
  for (let child = parent.firstChild; child; child = child.nextSibling) if (!wanted.has(child)) unwanted.push(child);
  // Emptying in one step spares the browser its bookkeeping after each of a chat's hundreds of lines.
  if (unwanted.length > 0 && unwanted.length === parent.childNodes.length) parent.replaceChildren();
  else for (const child of unwanted) child.remove();
  let next = parent.firstChild;
  for (const child of children) {
    if (!child) continue;
    if (child === next) next = next.nextSibling;
    else parent.insertBefore(child, next);
  }
}

export function setText(node: Node, text: string): void {
  if (node.textContent === text) return;
  const { firstChild, lastChild } = node;
  // Swapping the text node for a new one would have every `:has()` rule above it checked again.
  if (text && firstChild instanceof Text && firstChild === lastChild) firstChild.data = text;
  else node.textContent = text;
}

/** Writes an attribute only when it differs; null removes it. */
export function setAttribute(element: Element, name: string, value: string | null): void {
  if (element.getAttribute(name) === value) return;
  if (value === null) element.removeAttribute(name);
  else element.setAttribute(name, value);
}

export function setHidden(element: Element, hidden: boolean): void {
  element.classList.toggle("hidden", hidden);
}

export function setDisabled(control: { disabled: boolean }, disabled: boolean): void {
  if (control.disabled !== disabled) control.disabled = disabled;
}
