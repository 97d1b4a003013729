export function isPageHidden(): boolean {
  return document.visibilityState !== "visible";
}
