/** Scroll heights are rounded, so content that fits exactly may measure one pixel more. */
const ROUNDING_SLACK_PX = 1;

const sizedTexts = new WeakMap<HTMLTextAreaElement, string>();

/** Typing on never shrinks a field, so most keystrokes can do without the two extra layouts of a resize. */
function grewWithinItsHeight(input: HTMLTextAreaElement): boolean {
  const sized = sizedTexts.get(input);
  if (!sized || input.value === sized || !input.value.startsWith(sized)) return false;
  return input.scrollHeight <= input.clientHeight;
}

/**
 * Grows a textarea with its text, up to the maximum height that its style sets, and marks its frame while it has
 * several rows. A mark on the field itself would need `:has()`, which makes keystrokes in a long text dearer.
 */
export function autosizeInput(input: HTMLTextAreaElement): void {
  // A hidden field can't be measured. It keeps its height, with which it comes back.
  if (input.clientWidth === 0) return;
  const fits = grewWithinItsHeight(input);
  sizedTexts.set(input, input.value);
  if (fits) return;

  // If the field's frame gave way too, the chat above it would grow for a moment, and lose its end in Firefox and Safari.
  const frame = input.parentElement ?? input;
  const { minHeight } = frame.style;
  frame.style.minHeight = `${frame.offsetHeight}px`;
  input.style.height = "auto";
  // The mark can give the text more room, in which it would fit one row and lose the mark again.
  frame.classList.remove("input-multiline");
  frame.classList.toggle("input-multiline", input.scrollHeight > input.clientHeight + ROUNDING_SLACK_PX);
  const contentHeight = input.scrollHeight;
  frame.style.minHeight = minHeight;
  const styledMax = Number.parseFloat(getComputedStyle(input).maxHeight);
  const maxHeight = styledMax > 0 ? styledMax : Number.POSITIVE_INFINITY;
  const maxed = contentHeight > maxHeight + ROUNDING_SLACK_PX;

  input.style.height = `${Math.ceil(Math.min(contentHeight, maxHeight))}px`;
  input.classList.toggle("input-maxed", maxed);
  // Resetting the height lost the scroll position; keep the line being typed in view.
  if (maxed && input.selectionStart >= input.value.length) input.scrollTop = contentHeight;
}
