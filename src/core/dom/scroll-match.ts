/** Centres the matching tab in its sideways-scrolling row without moving the page up or down. */
export function scrollMatchIntoView(container: ParentNode, selector: string): void {
  const match = container.querySelector(selector);
  try {
    match?.scrollIntoView({ block: "nearest", inline: "center" });
  } catch {
    // Older engines refuse these alignments.
    match?.scrollIntoView();
  }
}
