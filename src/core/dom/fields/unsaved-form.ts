const UNSAVED = "data-unsaved";

/** Marks a form of the page whose typed text exists nowhere else yet. */
export function markUnsavedForm(form: Element, isUnsaved: boolean): void {
  form.toggleAttribute(UNSAVED, isUnsaved);
}

export function hasUnsavedForm(): boolean {
  return document.querySelector(`[${UNSAVED}]`) !== null;
}
