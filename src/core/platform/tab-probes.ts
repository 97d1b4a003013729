/** The browser may report the return itself a moment after the page has got the focus. */
const REPORT_MS = 100;

export function isPageHidden(): boolean {
  return document.visibilityState !== "visible";
}

/** Some phones don't report that the user has come back after a long pause. Then this does it in their place. */
export function reportReturns(): void {
  let wasHidden = isPageHidden();
  const report = () => wasHidden && !isPageHidden() && document.dispatchEvent(new Event("visibilitychange"));
  document.addEventListener("visibilitychange", () => {
    wasHidden = isPageHidden();
  });
  for (const name of ["pageshow", "focus"]) window.addEventListener(name, () => setTimeout(report, REPORT_MS));
}
