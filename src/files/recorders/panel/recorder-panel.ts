/*
 * Draws the strip above the message input that shows a running recording or a camera that is ready
 * to record. `show` takes a full state and either rebuilds the strip or only refreshes its texts
 * and attributes; `update` merges a change into the last state and goes through `show` again. The
 * strip element is shared by both recorders, so each panel keeps references to its own elements
 * and uses them to find out whether the strip still shows its content. `clear` empties the strip
 * only in that case.
 */
import { buildElement } from "../../../core/dom/build-element";
import { setAttribute, setHidden, setText } from "../../../core/dom/reconcile";
import { stopEvent } from "../../../core/dom/stop-event";
import { formatMinutesAndSeconds } from "../../../core/format/time/duration";
import { createSelfPreview, type OnPreviewIssue } from "./self-preview";

const CANCEL_TITLE = "Отменить запись";
/**
 * Both modes call the same `onStop`, so the owner of the panel has to tell starting a recording
 * from sending one.
 */
const PRIMARY_BUTTONS = {
  preview: { className: "composer-recorder-record", label: "●", title: "Начать запись" },
  recording: { className: "composer-recorder-send", label: "✓", title: "Отправить запись" },
};

interface RecorderPanelState {
  kind: "voice" | "video";
  /** In "preview" the camera is on, but nothing is recorded yet. */
  mode: "preview" | "recording";
  elapsedMs: number;
  locked?: boolean;
  canceling?: boolean;
  previewStream?: MediaStream;
  /** Replaces the usual hint. */
  hint?: string;
}

interface RecorderPanelOptions {
  anchorButton: HTMLElement;
  onStop: () => void;
  onCancel: () => void;
  onPreviewIssue?: OnPreviewIssue;
}

function formatRecorderTime(elapsedMs: number): string {
  // Rounded down, so a second counts only once it is complete: 2999 ms shows as 2 seconds.
  return formatMinutesAndSeconds(Math.floor(elapsedMs / 1000));
}

function defaultHint({ mode, canceling, locked }: RecorderPanelState): string {
  if (mode === "preview") return "Камера готова. Нажмите запись, чтобы начать.";
  if (canceling) return "Отпустите, чтобы отменить";
  return locked ? "Запись закреплена" : "Отпустите для отправки. Влево — отмена, вверх — замок.";
}

/**
 * Canceling wins over the lock, in the same order as in `defaultHint`, so the hint and the state
 * attribute agree.
 */
function gestureStage({ canceling, locked }: RecorderPanelState): string {
  if (canceling) return "cancel";
  return locked ? "locked" : "hold";
}

/** Both recorders draw into the same strip, which the first of them puts above the text row. */
function findOrCreateHost(anchorButton: HTMLElement): Element | null {
  const block = anchorButton.closest(".input-wrap");
  const row = block?.querySelector(".composer-row");
  // Outside a composer there is nowhere to draw, and `show` then does nothing.
  if (!block || !row) return null;
  const existing = block.querySelector(".composer-recorder");
  if (existing) return existing;
  const host = buildElement("div", { class: "composer-recorder hidden", role: "status", "aria-live": "polite" });
  row.before(host);
  return host;
}

function buildPanelButton(classes: string, label: string, title: string, onClick: () => void): HTMLElement {
  const attributes = { type: "button", title, "aria-label": title };
  const button = buildElement("button", { class: `btn btn-icon composer-recorder-btn ${classes}`, ...attributes }, [
    label,
  ]);
  button.addEventListener("click", (event) => {
    stopEvent(event);
    onClick();
  });
  return button;
}

/** The strip above the composer. Its elements outlive the ticks of the timer, so the camera picture keeps playing. */
export function createRecorderPanel({ anchorButton, onStop, onCancel, onPreviewIssue }: RecorderPanelOptions) {
  let shown: { state: RecorderPanelState; host: Element; time: HTMLElement; hint: HTMLElement } | null = null;

  function build(host: Element, { kind, mode, previewStream }: RecorderPanelState) {
    // The running time would be read out every second.
    const time = buildElement("span", { class: "composer-recorder-time", "aria-live": "off" });
    const hint = buildElement("span", { class: "composer-recorder-hint" });
    const primary = PRIMARY_BUTTONS[mode];
    // Replacing the children also removes a video element that was playing, so this runs only when
    // kind, mode or stream changed or the strip holds other content. Picture problems are watched
    // for only in preview mode.
    host.replaceChildren(
      previewStream
        ? createSelfPreview(previewStream, mode === "preview" ? onPreviewIssue : undefined)
        : buildElement("span", { class: "composer-recorder-dot", "aria-hidden": true }),
      buildElement("span", { class: "composer-recorder-title" }, [kind === "video" ? "Видео" : "Голос"]),
      time,
      hint,
      buildPanelButton("composer-recorder-cancel", "×", CANCEL_TITLE, onCancel),
      buildPanelButton(`btn-primary ${primary.className}`, primary.label, primary.title, onStop),
    );
    return { time, hint };
  }

  function findReusable(host: Element, { kind, mode, previewStream }: RecorderPanelState) {
    // `replaceChildren` by the other recorder detaches `time`, so its parent is no longer the host
    // and the strip must be built anew. The same test covers a panel that has shown nothing yet.
    if (shown?.time.parentNode !== host) return null;
    const { state } = shown;
    return state.kind === kind && state.mode === mode && state.previewStream === previewStream ? shown : null;
  }

  function show(state: RecorderPanelState): void {
    const host = findOrCreateHost(anchorButton);
    if (!host) return;
    const { time, hint } = findReusable(host, state) ?? build(host, state);
    shown = { state, host, time, hint };
    setHidden(host, false);
    setAttribute(host, "data-recorder-kind", state.kind);
    setAttribute(host, "data-recorder-mode", state.mode);
    setAttribute(host, "data-recorder-state", gestureStage(state));
    setAttribute(host, "data-recorder-preview-stable", String(state.previewStream !== undefined));
    setText(time, formatRecorderTime(state.elapsedMs));
    setText(hint, state.hint ?? defaultHint(state));
  }

  // Does nothing before the first `show` and after `clear`, so a late timer tick cannot bring the
  // strip back.
  function update(patch: Partial<RecorderPanelState>): void {
    if (shown) show({ ...shown.state, ...patch });
  }

  /** Leaves the strip alone when it shows the other recorder. */
  function clear(): void {
    if (shown?.host.contains(shown.time)) {
      setHidden(shown.host, true);
      shown.host.replaceChildren();
    }
    shown = null;
  }

  return { show, update, clear };
}

export type RecorderPanel = ReturnType<typeof createRecorderPanel>;
