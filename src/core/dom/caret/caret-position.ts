import { buildElement, type TextField } from "../build-element";

/** Everything that decides where the text of a field falls. */
const TEXT_LAYOUT_PROPERTIES = [
  "font-family",
  "font-size",
  "font-weight",
  "font-style",
  "font-variant",
  "letter-spacing",
  "word-spacing",
  "line-height",
  "text-transform",
  "text-indent",
  "text-align",
  "direction",
  "padding",
  "border-width",
  "border-style",
  "box-sizing",
  "width",
  "height",
];

const ZERO_WIDTH_SPACE = "\u200b";
const NORMAL_LINE_HEIGHT = 1.3;
const FALLBACK_HEIGHT_PX = 16;

/** A field does not tell where its caret is, so its text is laid out again in a hidden twin with a marker in it. */
export function measureCaretPosition(mirror: HTMLElement, field: TextField, index: number) {
  const style = getComputedStyle(field);
  const marker = buildElement("span", {}, [ZERO_WIDTH_SPACE]);
  imitateField(mirror, field, style);
  mirror.replaceChildren(field.value.slice(0, index), marker, field.value.slice(index) || " ");
  mirror.scrollTop = field.scrollTop;
  mirror.scrollLeft = field.scrollLeft;

  const fieldBox = field.getBoundingClientRect();
  const mirrorBox = mirror.getBoundingClientRect();
  const markerBox = marker.getBoundingClientRect();
  const lineHeight = Number.parseFloat(style.lineHeight) || Number.parseFloat(style.fontSize) * NORMAL_LINE_HEIGHT;
  return {
    left: fieldBox.left + markerBox.left - mirrorBox.left,
    top: fieldBox.top + markerBox.top - mirrorBox.top,
    height: markerBox.height || lineHeight || FALLBACK_HEIGHT_PX,
  };
}

function imitateField(mirror: HTMLElement, field: TextField, style: CSSStyleDeclaration): void {
  const isMultiline = field instanceof HTMLTextAreaElement;
  const innerHeight = field.clientHeight - Number.parseFloat(style.paddingTop) - Number.parseFloat(style.paddingBottom);
  const copied = TEXT_LAYOUT_PROPERTIES.map((name) => [name, style.getPropertyValue(name)] as const);

  for (const [name, value] of copied) mirror.style.setProperty(name, value);
  mirror.style.whiteSpace = isMultiline ? "pre-wrap" : "pre";
  mirror.style.overflowWrap = isMultiline ? "break-word" : "normal";
  // An input centres its one line in its box, which a block does only when the line fills it.
  if (!isMultiline) mirror.style.lineHeight = `${innerHeight}px`;
}
