/** An absent value leaves the attribute out. `false` is written as "false", which ARIA states need. */
export type Attributes = Readonly<Record<string, string | number | boolean | null | undefined>>;

/** Texts become text nodes and are never parsed. Absent children are skipped: `isOwn && mark`. */
export type Child = Node | string | null | undefined | false;

const INPUT_TYPES_WITHOUT_KEYBOARD = new Set([
  "file",
  "checkbox",
  "radio",
  "button",
  "submit",
  "reset",
  "hidden",
  "range",
  "color",
]);

const INPUT_MODES: Readonly<Record<string, string>> = {
  search: "search",
  number: "numeric",
  tel: "tel",
  email: "email",
  url: "url",
};

export type TextField = HTMLInputElement | HTMLTextAreaElement;

export function isTextField(element: unknown): element is TextField {
  if (element instanceof HTMLInputElement) return !INPUT_TYPES_WITHOUT_KEYBOARD.has(element.type);
  return element instanceof HTMLTextAreaElement;
}

function addKeyboardDefaults(field: TextField): void {
  const defaults = {
    autocomplete: "off",
    autocorrect: "off",
    autocapitalize: "off",
    spellcheck: "false",
    inputmode: INPUT_MODES[field.type] ?? "text",
    enterkeyhint: field.type === "search" ? "search" : "done",
  };
  for (const [name, value] of Object.entries(defaults)) {
    if (!field.hasAttribute(name)) field.setAttribute(name, value);
  }
}

function isPresent(child: Child): child is Node | string {
  return child !== null && child !== undefined && child !== false;
}

/** Every piece of the screen is built here. */
export function buildElement<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attributes: Attributes = {},
  children: readonly Child[] = [],
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  for (const name in attributes) {
    const value = attributes[name];
    if (value !== null && value !== undefined) element.setAttribute(name, String(value));
  }
  if ((tag === "input" || tag === "textarea") && isTextField(element)) addKeyboardDefaults(element);
  for (const child of children) if (isPresent(child)) element.append(child);
  return element;
}

/** The commonest element: a `div` with classes. */
export function buildBlock(classes: string, ...children: readonly Child[]): HTMLElement {
  return buildElement("div", { class: classes }, children);
}

/** Nothing for an empty text, so that the span takes no gap in its row. */
export function optionalSpan(classes: string, text: string | undefined): HTMLElement | null {
  return text ? buildElement("span", { class: classes }, [text]) : null;
}

/** Joins the class names that apply: `classNames("row", selected && "row-sel")`. */
export function classNames(...names: readonly (string | false | null | undefined)[]): string {
  return names.filter(Boolean).join(" ");
}

/** For attributes that count by presence, such as `disabled`. */
export function presentIf(condition: boolean): true | undefined {
  return condition || undefined;
}
