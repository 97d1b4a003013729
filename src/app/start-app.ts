/*
 * Prepares the page and then mounts the app, all in one synchronous run. An exception from any
 * step reaches the caller in `main.ts`, which closes the early gateway.
 */
import { installFancyCaret } from "../core/dom/caret/fancy-caret";
import { requireElement } from "../core/dom/require-element";
import { installEnvClasses } from "../core/platform/device/env-classes";
import { adoptPageBuildId } from "../core/platform/updates/build-id";
import { installViewportMetrics } from "../core/platform/viewport/install-viewport-metrics";
import type { EarlyGateway } from "../realtime/connection/early-gateway";
import { registerServiceWorker } from "../shell/installed-app/worker-bridge";
import { mountApp } from "./mount-app";

export function startApp(earlyGateway: EarlyGateway): void {
  // Looked up first, as both the viewport metrics and the mount work on this element.
  const root = requireElement(document, "#app");
  adoptPageBuildId();
  installViewportMetrics(root);
  installFancyCaret();
  installEnvClasses();
  // In the same turn as the mount, or the worker's first notices would find no listener.
  registerServiceWorker();
  mountApp(root, earlyGateway);
}
