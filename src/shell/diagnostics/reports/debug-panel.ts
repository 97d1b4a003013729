import { buildElement } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { stopEvent } from "../../../core/dom/stop-event";
import { truncateText } from "../debug-values";
import type { DebugEvent, EventRing } from "../event-ring";

const SHOWN_EVENTS = 40;
const SHOWN_DATA_LENGTH = 380;

/** What the panel's buttons do, by their labels. */
type PanelActions = Record<string, () => unknown>;

function formatEvent({ ts, kind, data }: DebugEvent): string {
  const line = `${new Date(ts).toISOString().slice(11, 23)} ${kind}`;
  return data === undefined ? line : `${line} ${truncateText(JSON.stringify(data), SHOWN_DATA_LENGTH)}`;
}

/** The corner button of the monitor, and the list of the latest events that it opens. */
export function createDebugPanel(mount: HTMLElement, ring: EventRing) {
  const buttons = buildElement("div", { class: "debug-panel-actions" });
  const lines = buildElement("pre");
  const panel = buildElement("div", { class: "debug-panel" }, [buttons, lines]);
  const toggle = buildButton("debug-toggle", "DBG", () => setOpen(Boolean(panel.hidden)));
  for (const element of [toggle, buttons]) element.addEventListener("click", stopEvent);

  function setOpen(open: boolean): void {
    panel.hidden = !open;
    toggle.setAttribute("aria-expanded", String(open));
    refreshDebugPanel();
  }

  function refreshDebugPanel(): void {
    if (!toggle.isConnected) return;
    const errors = ring.getErrorCount();
    const label = errors > 0 ? `DBG (${errors})` : "DBG";
    if (toggle.textContent !== label) toggle.textContent = label;
    if (!panel.hidden) lines.textContent = ring.dump().slice(-SHOWN_EVENTS).map(formatEvent).join("\n");
  }

  function buildActionButton([label, action]: [string, () => unknown]): HTMLElement {
    return buildButton("btn btn-small", label, async () => {
      await action();
      refreshDebugPanel();
    });
  }

  function mountDebugPanel(actions: PanelActions, signal: AbortSignal): void {
    buttons.replaceChildren(...Object.entries(actions).map(buildActionButton));
    mount.append(toggle, panel);
    setOpen(false);
    for (const element of [toggle, panel]) signal.addEventListener("abort", () => element.remove());
  }

  return { mountDebugPanel, refreshDebugPanel };
}
