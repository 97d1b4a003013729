import { buildElement } from "../dom/build-element";

/** True when the text reached the clipboard. */
export async function copyText(text: string): Promise<boolean> {
  return text !== "" && ((await writeToClipboard(text)) || copyBySelection(text));
}

export async function writeToClipboard(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    // The clipboard is missing on plain http, and some web views refuse it.
    return false;
  }
}

export function copyBySelection(text: string): boolean {
  const field = buildElement("textarea", { readonly: true, inputmode: "none" });
  field.value = text;
  field.style.cssText = "position: fixed; left: -9999px; top: -9999px";
  document.body.append(field);
  try {
    field.focus();
    field.select();
    return document.execCommand("copy");
  } catch {
    return false;
  } finally {
    field.remove();
  }
}
