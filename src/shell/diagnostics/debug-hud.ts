/** An overlay of the figures that layout faults on phones come down to, where no developer tools are at hand. */
import { oncePerFrame } from "../../core/async/next-frame";
import { isDebugFlagOn, persistDebugFlag } from "../../core/diagnostics/debug-events";
import { buildElement } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { createListenerSet } from "../../core/dom/listener-set";
import type { AppState } from "../../core/model/app-state";
import { CLIENT_VERSION } from "../../core/platform/updates/build-id";
import { summarizeAppState } from "./state-summary";

const MISSING = "∅";
const REFRESH_MS = 900;
const KEPT_LINES = 24;
const SHOWN_LINES = 10;

export interface DebugHudOptions {
  mount: HTMLElement;
  chatHost: HTMLElement;
  getState: () => AppState;
}

export interface DebugHud {
  isEnabled(): boolean;
  setEnabled(on: boolean, options: { persist: boolean }): void;
  toggle(): void;
  log(text: string): void;
}

declare global {
  var __tolvira_debug_hud: DebugHud | undefined;
}

function formatMetric(value: number | undefined): string {
  if (value === undefined || !Number.isFinite(value)) return MISSING;
  return String(Math.abs(value) >= 1000 ? Math.round(value) : Math.round(value * 100) / 100);
}

function metrics(values: Record<string, number | undefined>): string {
  return Object.entries(values)
    .map(([name, value]) => `${name}=${formatMetric(value)}`)
    .join(" ");
}

function readCssVar(name: string): string {
  return getComputedStyle(document.documentElement).getPropertyValue(name).trim() || MISSING;
}

function clockStamp(): string {
  const now = new Date();
  return `${now.toTimeString().slice(0, 8)}.${String(now.getMilliseconds()).padStart(3, "0")}`;
}

function describeScreen(state: AppState, chatHost: HTMLElement): string[] {
  const { page, modal, conn, selected } = summarizeAppState(state);
  const { visualViewport: visual, innerHeight, outerHeight, screen } = window;
  const viewport = metrics({ "vv.h": visual?.height, "vv.top": visual?.offsetTop, "vv.scale": visual?.scale });
  const heights = `--vh=${readCssVar("--vh")} --app-vh=${readCssVar("--app-vh")}`;
  const safeArea = `--safeRaw=${readCssVar("--safe-bottom-raw")} --safePad=${readCssVar("--safe-bottom-pad")}`;
  return [
    `page=${page} modal=${modal ?? MISSING} conn=${conn}`,
    `selected=${selected ?? MISSING} chatKey=${chatHost.dataset.chatKey || MISSING}`,
    `${viewport} ${metrics({ innerH: innerHeight, clientH: document.documentElement.clientHeight })}`,
    metrics({ "screen.h": screen.height, outerH: outerHeight, availH: screen.availHeight }),
    `vars: ${heights} --gap=${readCssVar("--app-gap-bottom")} ${safeArea}`,
    `chat: ${metrics({ top: chatHost.scrollTop, h: chatHost.clientHeight, sh: chatHost.scrollHeight })}`,
  ];
}

function layoutEvents(chatHost: HTMLElement) {
  return [
    [window, "resize", "window.resize"],
    [window, "orientationchange", "orientationchange"],
    [document, "focusin", "focusin"],
    [document, "focusout", "focusout"],
    [window.visualViewport, "resize", "vv.resize"],
    [window.visualViewport, "scroll", "vv.scroll"],
    [chatHost, "scroll", "chat.scroll"],
  ] as const;
}

export function installDebugHud({ mount, chatHost, getState }: DebugHudOptions): DebugHud {
  const hide = () => setEnabled(false, { persist: true });
  const close = buildButton("btn debug-hud-close btn-icon btn-small", "×", hide, { "aria-label": "Close debug" });
  const head = buildElement("div", { class: "debug-hud-head" }, [`DBG ${CLIENT_VERSION}`, close]);
  const body = buildElement("pre", { class: "debug-hud-body" });
  const region = buildElement("div", { class: "debug-hud", role: "region", "aria-label": "Debug HUD" }, [head, body]);
  const presence = createListenerSet(show, remove);
  const redraw = oncePerFrame(draw);
  let enabled = false;
  let logs: string[] = [];
  let refreshTimer: ReturnType<typeof setInterval> | undefined;

  function draw(): void {
    const events = logs.length > 0 ? ["", "events:", ...logs.slice(-SHOWN_LINES)] : [];
    body.textContent = [...describeScreen(getState(), chatHost), ...events].join("\n");
  }

  function log(text: string): void {
    if (!enabled) return;
    if (text.trim()) logs = [...logs, `${clockStamp()} ${text.trim()}`].slice(-KEPT_LINES);
    redraw.schedule();
  }

  function show(signal: AbortSignal): void {
    mount.append(region);
    log("enabled");
    for (const [target, type, name] of layoutEvents(chatHost)) {
      target?.addEventListener(type, () => log(name), { passive: true, signal });
    }
    refreshTimer = setInterval(redraw.schedule, REFRESH_MS);
    log("render");
  }

  function remove(): void {
    redraw.cancel();
    clearInterval(refreshTimer);
    region.remove();
    logs = [];
  }

  function setEnabled(on: boolean, { persist }: { persist: boolean }): void {
    if (on === enabled) return;
    enabled = on;
    if (persist) persistDebugFlag(on);
    if (on) presence.installEventListeners();
    else presence.dispose();
  }

  setEnabled(isDebugFlagOn(), { persist: false });
  const hud = { isEnabled: () => enabled, setEnabled, toggle: () => setEnabled(!enabled, { persist: true }), log };
  globalThis.__tolvira_debug_hud = hud;
  return hud;
}
