/** Scroll heights are rounded, so content that fits exactly may measure one pixel more. */
const ROUNDING_SLACK_PX = 1;

/** Grows a textarea with its text, up to the maximum height that its style sets. */
export function autosizeInput(input: HTMLTextAreaElement): void {
  input.style.height = "auto";
  const contentHeight = input.scrollHeight;
  const styledMax = Number.parseFloat(getComputedStyle(input).maxHeight);
  const maxHeight = styledMax > 0 ? styledMax : Number.POSITIVE_INFINITY;
  const maxed = contentHeight > maxHeight + ROUNDING_SLACK_PX;

  input.style.height = `${Math.ceil(Math.min(contentHeight, maxHeight))}px`;
  input.classList.toggle("input-maxed", maxed);
  // Resetting the height lost the scroll position; keep the line being typed in view.
  if (maxed && input.selectionStart >= input.value.length) input.scrollTop = contentHeight;
}
