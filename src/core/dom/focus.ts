import { isIosStandalone } from "../platform/device/device-traits";
import { isTextField, type TextField } from "./build-element";

const IOS_HINTS = {
  strict: { autocorrect: "off", spellcheck: "false", autocapitalize: "off" },
  predictive: { autocorrect: "on", spellcheck: "true", autocapitalize: "sentences" },
};

function applyIosInputHints(field: TextField, mode: keyof typeof IOS_HINTS): void {
  for (const [name, value] of Object.entries(IOS_HINTS[mode])) field.setAttribute(name, value);
}

/** Sets the keyboard assistance that a field asks for in `data-ios-assistant`; only the installed iOS app needs it. */
function applyIosAssistant(field: unknown): void {
  if (!isTextField(field) || field.type === "password" || !isIosStandalone()) return;
  const wish = field.dataset.iosAssistant;
  if (wish !== "off") applyIosInputHints(field, wish === "strict" ? "strict" : "predictive");
}

/** iOS reads the hints as the keyboard opens, so they are set before a field takes the focus. */
export function installIosKeyboardAssistant(composer: TextField): void {
  if (!isIosStandalone()) return;
  applyIosAssistant(composer);
  for (const type of ["pointerdown", "touchstart", "focusin"]) {
    document.addEventListener(type, (event) => applyIosAssistant(event.target), { capture: true, passive: true });
  }
}

/** The one way to move the focus; it does not scroll the page unless asked to. */
export function focusElement(
  element: Element | null | undefined,
  { select = false, ...how }: FocusOptions & { select?: boolean } = {},
): void {
  if (!(element instanceof HTMLElement)) return;
  applyIosAssistant(element);
  element.focus({ preventScroll: true, ...how });
  if (select && isTextField(element)) element.select();
}

/** Scrolls a page's or a dialog's field in use out from under the buttons, the warning or the keyboard that cover it. */
export function revealFocusedField(): void {
  document
    .querySelector(":is(.page, .auth-entry-panel) :is(input, textarea):focus")
    ?.scrollIntoView({ block: "nearest" });
}
