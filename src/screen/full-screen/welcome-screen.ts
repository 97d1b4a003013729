/*
 * Draws the waiting screen, whose wording depends on the sign-in mode, the remembered id and the
 * connection state. The label helpers are plain functions of those values. `renderWelcomeScreen`
 * makes the root and its fixed parts once; every `update` then rewrites the chip, title and
 * subtitle in place, and takes the note and the steps from renderers that remember their last
 * result.
 */
import { buildElement, classNames } from "../../core/dom/build-element";
import { setChildren, setText } from "../../core/dom/reconcile";
import type { AuthMode, ConnectionState } from "../../core/model/app-state";
import { memoizeLast } from "../../core/same-inputs";
import { BRAND_NAME, renderMark } from "../frame/brand";
import { type FullScreenView, screenPart } from "./screen-parts";

/**
 * Only "connected" and "disconnected" are told apart by name; whatever other state there is reads
 * as still connecting.
 */
function getWelcomeChipLabel(conn: ConnectionState, mode: AuthMode): string {
  if (conn === "connected") return mode === "auto" ? "Сессия найдена" : "Связь готова";
  return conn === "disconnected" ? "Нет связи" : "Подключаемся";
}

function getWelcomeTitle(mode: AuthMode, rememberedId: string | null): string {
  if (mode === "auto") return "Возвращаем вас";
  return rememberedId ? "Готовим быстрый вход" : "Добро пожаловать в Толвиру";
}

function getWelcomeSubtitle(mode: AuthMode, rememberedId: string | null, status: string): string {
  // A status text wins over both the mode and the remembered id.
  if (status) return status;
  if (mode === "auto") return "Проверяем сохранённую сессию и откроем ваши чаты, если всё в порядке.";
  return rememberedId
    ? "Подключаем устройство и готовим аккуратный вход в сохранённый аккаунт."
    : "Подключаем устройство, затем покажем вход или создание аккаунта.";
}

/**
 * The id decides which half of the pair is seen. With a remembered id "anna" outside auto mode the
 * note reads «Сохранённый аккаунт» and "anna"; without an id it reads «Следующий шаг» with the
 * mode's sentence, in the soft style.
 */
function renderNote(mode: AuthMode, rememberedId: string | null): HTMLElement {
  const [accountLabel, nextStep] =
    mode === "auto"
      ? ["Сохранённая сессия", "Если сессия действует, сразу откроем рабочее пространство."]
      : ["Сохранённый аккаунт", "После подключения покажем понятный экран входа или регистрации."];
  return buildElement("div", { class: classNames("screen-note", !rememberedId && "screen-note-soft") }, [
    screenPart("screen-note-label", rememberedId ? accountLabel : "Следующий шаг"),
    screenPart("screen-note-value", rememberedId || nextStep),
  ]);
}

/**
 * In auto mode with the connection up, the steps get "is-done", "is-active" and no stage. In the
 * other mode without a connection, the first is active and the remaining two are plain.
 */
function renderSteps(mode: AuthMode, connected: boolean): HTMLElement {
  const step = (text: string, stage?: string | false) =>
    buildElement("div", { class: classNames("screen-step", stage) }, [text]);
  return buildElement("div", { class: "screen-steps", "aria-hidden": true }, [
    step("Связь", connected ? "is-done" : "is-active"),
    mode === "auto" ? step("Сессия", "is-active") : step("Вход", connected && "is-done"),
    step("Чаты"),
  ]);
}

/** Shown from the first render until the connection is up. */
export function renderWelcomeScreen(): FullScreenView {
  const root = buildElement("div", {
    class: "modal modal-screen modal-welcome modal-screen-status auth-welcome-screen",
    role: "status",
    "aria-live": "polite",
    "aria-busy": true,
  });
  // Hidden from screen readers, like the steps and the bar, because the root is a live region and
  // only its texts are worth reading out.
  const logo = buildElement("div", { class: "screen-logo-wrap", "aria-hidden": true }, [renderMark("screen-logo")]);
  const brand = screenPart("screen-brand", BRAND_NAME);
  const chip = screenPart("screen-chip chip");
  const title = screenPart("screen-title");
  const subtitle = screenPart("screen-sub");
  const bar = buildElement("div", { class: "screen-bar", "aria-hidden": true });
  const note = memoizeLast(renderNote);
  // Takes a boolean, not the connection state itself, so a move between two unconnected states
  // leaves the arguments the same.
  const steps = memoizeLast(renderSteps);

  return {
    root,
    update({ authMode: mode, authRememberedId: rememberedId, conn, status }) {
      setText(chip, getWelcomeChipLabel(conn, mode));
      setText(title, getWelcomeTitle(mode, rememberedId));
      // Trimmed beforehand, since a status made of spaces is truthy and would leave the subtitle
      // looking blank.
      setText(subtitle, getWelcomeSubtitle(mode, rememberedId, status.trim()));
      setChildren(root, [
        logo,
        brand,
        chip,
        title,
        subtitle,
        note(mode, rememberedId),
        steps(mode, conn === "connected"),
        bar,
      ]);
    },
  };
}
