/*
 * Keeps attributes and classes on the root element in step with the environment. The first update
 * runs at once, so the root is described when the installer returns; later events are gathered
 * into one update per frame, which reads all signals afresh.
 */
import { oncePerFrame } from "../../async/next-frame";
import { classifyEnvironment, type EnvironmentProfile, readEnvironmentSignals } from "./env-profile";
import { listenMediaQueryChange } from "./media-query";

const FACETS = ["os", "browser", "engine", "device", "display"] as const;
const WINDOW_EVENTS = ["resize", "orientationchange", "pageshow", "focus"];
const DISPLAY_QUERIES = ["(display-mode: standalone)", "(display-mode: fullscreen)"];

/** Describes the environment on the document root, for the style sheets. Returns the function that stops it. */
export function installEnvClasses(): () => void {
  const update = () => applyEnvAttributes(document.documentElement, classifyEnvironment(readEnvironmentSignals()));
  const { schedule, cancel } = oncePerFrame(update);
  const listeners = new AbortController();
  const { signal } = listeners;

  for (const type of WINDOW_EVENTS) window.addEventListener(type, schedule, { signal });
  for (const query of DISPLAY_QUERIES) listenMediaQueryChange(query, schedule, { signal });
  document.addEventListener("fullscreenchange", schedule, { signal });
  update();

  // Aborting removes the listeners together, and cancelling drops an update that still waits for
  // its frame. What is already written on the root stays there.
  return () => {
    listeners.abort();
    cancel();
  };
}

function applyEnvAttributes(root: HTMLElement, profile: EnvironmentProfile): void {
  for (const facet of FACETS) {
    const prefix = `env-${facet}-`;
    root.setAttribute(`data-env-${facet}`, profile[facet]);
    // `classList` is live, so its names are copied before some are removed. The old value need not
    // be known: whatever has this facet's prefix goes, and then the new class is added.
    root.classList.remove(...[...root.classList].filter((name) => name.startsWith(prefix)));
    root.classList.add(prefix + profile[facet]);
  }
  root.setAttribute("data-env-touch", profile.touch ? "1" : "0");
  root.classList.toggle("env-touch", profile.touch);
}
