import { type Attributes, buildElement } from "./build-element";

/** A button with a listener of its own, for controls that no delegated `data-action` handler serves. */
export function buildButton(classes: string, text: string, onClick: () => void, attributes: Attributes = {}) {
  const button = buildElement("button", { class: classes, type: "button", ...attributes }, [text]);
  button.addEventListener("click", () => onClick());
  return button;
}
