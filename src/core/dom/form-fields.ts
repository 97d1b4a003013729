import { isTextField } from "./build-element";

/** What is typed into the field with this id; empty when the page has no such field. */
export function readFieldValue(id: string): string {
  const field = document.getElementById(id);
  return isTextField(field) ? field.value : "";
}
