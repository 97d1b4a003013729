/*
 * Builds the labelled inputs of the registration and sign-in forms. The two field lists are put
 * together from the same helpers: one makes an input with shared defaults, one adds the button
 * that reveals a password, and one ties a label to its control. The ids come from a shared table,
 * so that code reading the form can find the inputs. Nothing is validated here; the fields only
 * carry hints for the browser, the keyboard and password managers.
 */
import { type Attributes, buildElement, classNames } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { listenToComposedText } from "../../core/dom/composition";
import { formatIdInputInPlace } from "../../core/dom/fields/id-input";
import { SIGN_IN_FIELDS } from "../../core/dom/fields/sign-in-fields";
import { focusElement } from "../../core/dom/focus";

/** The keyboard assistant and the drawn caret leave these fields alone, for password managers' sake. */
function buildInput(attributes: Attributes): HTMLInputElement {
  return buildElement("input", {
    class: "modal-input",
    "data-ios-assistant": "off",
    "data-fancy-caret": "off",
    ...attributes,
  });
}

/**
 * The id has to be the one the control carries, or a click on the label will not reach it. A false
 * or missing class name leaves just the base class.
 */
export function renderLabelled(label: string, id: string, control: HTMLElement, className?: string | false) {
  return buildElement("div", { class: classNames("field", className) }, [
    buildElement("label", { class: "modal-label", for: id }, [label]),
    control,
  ]);
}

/**
 * Wraps an existing input and does not create one, so the id, the name and the text typed so far
 * stay with the same element while it is shown or hidden.
 */
function renderPasswordField(input: HTMLInputElement): HTMLElement {
  const toggle = buildButton("btn btn-icon field-action field-action-eye", "", () => {
    // The next state is read from the input itself, so there is no separate flag that could fall
    // out of step with it.
    show(input.type === "password");
    // Pressing the button takes the focus away from the input; this gives it back so that typing
    // can go on.
    focusElement(input);
  });

  // Changes the type, the tooltip, the look and the accessible state together. The button has no
  // text, so its label is the only name a screen reader can give it.
  function show(shown: boolean): void {
    input.type = shown ? "text" : "password";
    toggle.title = shown ? "Скрыть пароль" : "Показать пароль";
    toggle.classList.toggle("on", shown);
    toggle.setAttribute("aria-label", toggle.title);
    toggle.setAttribute("aria-pressed", String(shown));
  }

  // Brings the button to its hidden state at once; until then it has neither a title nor a label.
  show(false);
  return buildElement("div", { class: "field-with-action" }, [input, toggle]);
}

function renderPassword(label: string, id: string, attributes: Attributes): HTMLElement {
  // The caller's attributes come last and win: the repeated password replaces the placeholder
  // "Пароль" with "Повторите пароль".
  const input = buildInput({ id, type: "password", placeholder: "Пароль", ...attributes });
  return renderLabelled(label, id, renderPasswordField(input));
}

export function renderRegisterFields(): HTMLElement[] {
  // Both fields carry the value for a new password, so a password manager offers to create one and
  // does not fill in an old one.
  const autocomplete = "new-password";
  return [
    renderPassword("Пароль", SIGN_IN_FIELDS.newPassword, { name: "new-password", autocomplete, enterkeyhint: "next" }),
    renderPassword("Подтверждение", SIGN_IN_FIELDS.repeatedPassword, {
      name: "new-password-confirm",
      autocomplete,
      placeholder: "Повторите пароль",
    }),
  ];
}

/** A remembered ID hides its field, which stays in the form because signing in reads it from there. */
export function renderLoginFields(rememberedId: string): HTMLElement[] {
  const idInput = buildInput({
    id: SIGN_IN_FIELDS.login,
    name: "username",
    value: rememberedId,
    placeholder: "123-456-789 или @login",
    enterkeyhint: "next",
  });
  // Rewrites the ID while it is typed, but goes through the composition helper so as not to
  // disturb text that an input method is still putting together.
  listenToComposedText(idInput, () => formatIdInputInPlace(idInput));

  return [
    renderLabelled("ID или @логин", idInput.id, idInput, rememberedId !== "" && "auth-manual-id-hidden"),
    renderPassword("Пароль", SIGN_IN_FIELDS.password, { name: "password", autocomplete: "current-password" }),
  ];
}
