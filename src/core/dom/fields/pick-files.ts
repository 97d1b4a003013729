import { type Attributes, buildElement } from "../build-element";

/** Opens the system's file chooser. `onChosen` is not called when the chooser is dismissed. */
export function pickFiles(attributes: Attributes, onChosen: (files: File[]) => void): void {
  // iOS reports no choice for an input that is detached or not displayed, so this one sits off-screen.
  const input = buildElement("input", { ...attributes, type: "file", tabindex: -1, "aria-hidden": true });
  Object.assign(input.style, { position: "fixed", left: "-9999px" });
  input.addEventListener("cancel", () => input.remove());
  input.addEventListener("change", () => {
    input.remove();
    onChosen([...(input.files ?? [])]);
  });
  document.body.append(input);
  input.click();
}
