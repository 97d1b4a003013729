/*
 * Builds the button that selects or deselects a message or an album, in one of three looks, and
 * leaves the press to whatever handles its `data-action`.
 */
import { buildElement } from "../../core/dom/build-element";

interface SelectToggleOptions {
  selectionIdx: number;
  selected: boolean;
  /** Some, but not all, of an album's messages are selected. */
  partial?: boolean;
  groupStartIdx?: number;
  groupEndIdx?: number;
}

/**
 * The partial look borrows the "on" class but offers to select everything, and its "mixed" value
 * tells assistive technology that the state is neither on nor off.
 */
const LOOKS = {
  on: { className: "btn msg-select msg-select-on", label: "Снять выбор", pressed: "true", glyph: "✓" },
  partial: {
    className: "btn msg-select msg-select-on msg-select-partial",
    label: "Выбрать всё",
    pressed: "mixed",
    glyph: "–",
  },
  off: { className: "btn msg-select", label: "Выбрать", pressed: "false", glyph: "" },
};

export function renderMessageSelectToggle(options: SelectToggleOptions): HTMLElement {
  const unselected = options.partial ? LOOKS.partial : LOOKS.off;
  // `selected` outranks `partial`, so the partial look appears only while `selected` is false.
  const { className, label, pressed, glyph } = options.selected ? LOOKS.on : unselected;
  const attributes = {
    class: `${className} icon-only`,
    type: "button",
    title: label,
    "aria-label": label,
    "aria-pressed": pressed,
    "data-action": "msg-select-toggle",
    "data-msg-idx": options.selectionIdx,
    "data-msg-group-start": options.groupStartIdx,
    "data-msg-group-end": options.groupEndIdx,
  };
  return buildElement("button", attributes, [glyph]);
}
