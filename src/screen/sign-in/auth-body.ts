/*
 * Builds the part of the sign-in page between its heading and its footer: either the progress of
 * an automatic sign-in with ways out of it, or a form for signing in or registering. Both kinds
 * return a root and a function that applies the connection state. That split lets the caller keep
 * one root while the connection comes and goes, so typed text survives. The caller has to apply
 * the connection state once after building, because the progress card and the submit button are
 * empty until then.
 */
import { buildElement, classNames } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { markUnsavedForm } from "../../core/dom/fields/unsaved-form";
import { focusElement } from "../../core/dom/focus";
import { setChildren, setDisabled, setText } from "../../core/dom/reconcile";
import type { AuthMode } from "../../core/model/app-state";
import { isIosDevice } from "../../core/platform/device/device-traits";
import { canUnlockSessionWithTouchId } from "../../core/platform/identity/session-token";
import { memoizeLast } from "../../core/same-inputs";
import type { AuthPageCopy } from "./auth-copy";
import { renderLoginFields, renderRegisterFields } from "./auth-fields";

export interface AuthCallbacks {
  onLogin: () => void;
  onRegister: () => void;
  onTouchId: () => void;
  /**
   * A control can ask only for signing in or registering; the automatic mode is not something the
   * user can switch to from here.
   */
  onModeChange: (mode: Exclude<AuthMode, "auto">) => void;
  onUseDifferentAccount: () => void;
  onSkinChange: (skinId: string) => void;
  onClose: () => void;
}

interface AuthBodyOptions {
  mode: AuthMode;
  rememberedId: string;
  copy: AuthPageCopy;
  callbacks: AuthCallbacks;
}

interface AuthBody {
  root: HTMLElement;
  setConnected(connected: boolean): void;
}

const BODY_CLASSES = "modal-body input-wrapper auth-entry-form";
const PRIMARY_CLASSES = "btn btn-primary auth-primary-cta";

/**
 * Needs both a remembered ID and a device that can unlock the session. Null leaves the place
 * empty, and the account card also uses it to choose its wording.
 */
function renderTouchIdButton({ rememberedId, callbacks }: AuthBodyOptions): HTMLElement | null {
  if (!rememberedId || !canUnlockSessionWithTouchId()) return null;
  return buildButton("btn btn-secondary auth-touchid-btn icon", "Touch ID", callbacks.onTouchId);
}

function renderOtherAccountButton(callbacks: AuthCallbacks): HTMLElement {
  return buildButton("btn btn-secondary", "Другой аккаунт", callbacks.onUseDifferentAccount);
}

function renderHelper(copy: AuthPageCopy): HTMLElement {
  return buildElement("div", { class: "modal-help" }, [copy.helper]);
}

/**
 * Offline, the first step is active and the others are plain. Once connected, the first is done
 * and the second becomes active. The third gets no stage in either case, since a finished sign-in
 * replaces this page.
 */
function renderProgressSteps(connected: boolean): HTMLElement[] {
  const steps = [
    connected
      ? { title: "Подключение", line: "Связь с сервером установлена.", stage: "is-done" }
      : { title: "Подключение", line: "Готовим защищённый канал.", stage: "is-active" },
    { title: "Сессия", line: "Проверяем, можно ли открыть чаты без пароля.", stage: connected && "is-active" },
    { title: "Готово", line: "После подтверждения сразу покажем рабочее пространство." },
  ];
  return steps.map(({ title, line, stage }) =>
    buildElement("div", { class: classNames("auth-progress-step", stage) }, [
      buildElement("div", { class: "auth-progress-title" }, [title]),
      buildElement("div", { class: "modal-help" }, [line]),
    ]),
  );
}

/**
 * The main button leads to the sign-in form when an ID is remembered and to registration
 * otherwise, as there would be no account to sign in to.
 */
function renderAutoBody(options: AuthBodyOptions): AuthBody {
  const { rememberedId, copy, callbacks } = options;
  const title = buildElement("div", { class: "modal-label" }, ["Автовход"]);
  const progress = buildElement("div", { class: "auth-card" });
  // Hands back the same step elements while the connection state is the same, so repeated updates
  // leave the card alone.
  const steps = memoizeLast(renderProgressSteps);
  const root = buildElement("div", { class: `${BODY_CLASSES} auth-entry-form-auto` }, [
    progress,
    renderHelper(copy),
    buildElement("div", { class: "auth-actions" }, [
      renderTouchIdButton(options),
      buildButton(PRIMARY_CLASSES, copy.primaryLabel, () =>
        callbacks.onModeChange(rememberedId ? "login" : "register"),
      ),
      renderOtherAccountButton(callbacks),
    ]),
  ]);
  return { root, setConnected: (connected) => setChildren(progress, [title, ...steps(connected)]) };
}

/**
 * Mentions Touch ID only if its button was really made, so the text and the buttons cannot
 * disagree.
 */
function renderAccountCard(options: AuthBodyOptions): HTMLElement {
  const touchId = renderTouchIdButton(options);
  const line = touchId
    ? "Войдите по Touch ID или используйте пароль."
    : "Введите пароль для этого аккаунта или выберите другой ID.";
  return buildElement("div", { class: "auth-card" }, [
    buildElement("div", { class: "modal-label" }, ["Продолжить как"]),
    buildElement("div", { class: "auth-account-id" }, [options.rememberedId]),
    buildElement("div", { class: "modal-help" }, [line]),
    buildElement("div", { class: "auth-actions" }, [touchId, renderOtherAccountButton(options.callbacks)]),
  ]);
}

/**
 * Serves both registering and signing in. The mode is fixed when the form is built; changing it
 * takes a new form.
 */
function renderFormBody(options: AuthBodyOptions): AuthBody {
  const { mode, rememberedId, copy, callbacks } = options;
  const registering = mode === "register";
  const submit = buildElement("button", { class: PRIMARY_CLASSES, type: "submit", form: "auth-form" });
  // The account card stands above the fields only when signing in with a remembered ID.
  // Registration ignores that ID, as it creates a new account.
  const root = buildElement("form", { class: BODY_CLASSES, id: "auth-form", autocomplete: "off", method: "post" }, [
    !registering && rememberedId !== "" && renderAccountCard(options),
    ...(registering ? renderRegisterFields() : renderLoginFields(rememberedId)),
    renderHelper(copy),
    submit,
  ]);

  root.addEventListener("submit", (event) => {
    // Without this the browser would post the form itself and leave the page. The callbacks
    // receive no values, so the fields have to be in the document when they run.
    event.preventDefault();
    if (registering) callbacks.onRegister();
    else callbacks.onLogin();
  });

  // Collected once, which is enough because showing a password changes the type of its input and
  // does not replace the element.
  const inputs = [...root.querySelectorAll("input")];
  // Compares with the starting value and does not just note that a key was pressed. In an empty
  // password field, typing "abc" marks the form as unsaved and deleting it clears the mark.
  const hasTypedText = () => inputs.some(({ value, defaultValue }) => value !== defaultValue);
  // While the network is bad, code that is still loading can fail, and the client would restart over what is typed.
  root.addEventListener("input", () => markUnsavedForm(root, hasTypedText()));

  // Either form has exactly two inputs: the ID and the password, or the password and its
  // repetition.
  const [first, second] = inputs;
  first?.addEventListener("keydown", (event) => {
    // The key that reads "Далее" on an iPhone is a plain Enter to the page, and would submit the form.
    if (event.key !== "Enter" || !isIosDevice()) return;
    // Cancels the submit that Enter would cause and moves on to the second field instead. Enter in
    // the second field has no such handler and submits as usual.
    event.preventDefault();
    focusElement(second);
  });

  // Touches only the button, so it can run on each update without disturbing the fields. It also
  // gives the button its first label.
  function setConnected(connected: boolean): void {
    setDisabled(submit, !connected);
    setText(submit, connected ? copy.primaryLabel : "Ждём соединение");
  }

  return { root, setConnected };
}

/** The part of the sign-in page that differs by mode: the progress of a resume, or a form. */
export function renderAuthBody(options: AuthBodyOptions): AuthBody {
  return options.mode === "auto" ? renderAutoBody(options) : renderFormBody(options);
}
