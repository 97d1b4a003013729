/*
 * Lets one flag, `wanted`, speak for the HUD and the monitor until their code is here. A switch
 * updates the flag, then whatever has loaded, and starts the missing loads if it turns things on.
 * The monitor also needs its targets from `bindDebugMonitor`; binding and switching on may come in
 * either order, because both end in `loadWhenWanted`.
 */
import { lazyModule } from "../../../core/async/lazy-module";
import { isDebugFlagOn, persistDebugFlag } from "../../../core/diagnostics/debug-events";
import type { DebugHud, DebugHudOptions } from "../../../shell/diagnostics/debug-hud";
import type { DebugMonitorOptions } from "../../../shell/diagnostics/monitor/debug-monitor";

type MonitorTargets = Pick<DebugMonitorOptions, "store" | "gateway">;

/** Switches the HUD and the monitor together. Neither is fetched until diagnostics are asked for. */
export function createDebugHudLoader({ mount, chatHost, getState }: DebugHudOptions) {
  let wanted = isDebugFlagOn();
  let monitor: ReturnType<typeof lazyMonitor> | null = null;

  const hud = lazyModule(async () => {
    const { installDebugHud } = await import("../../../shell/diagnostics/debug-hud");
    const installed = installDebugHud({ mount, chatHost, getState });
    // The flag may have changed during the import, so its present value is applied. Storing it is
    // left to the switch that changed it.
    installed.setEnabled(wanted, { persist: false });
    return installed;
  });

  function lazyMonitor(targets: MonitorTargets) {
    return lazyModule(async () => {
      // The monitor is installed only after the HUD's load has ended, and reaches it through the
      // `debugHud` forwarder.
      const [module] = await Promise.all([import("../../../shell/diagnostics/monitor/debug-monitor"), hud.load()]);
      return module.installDebugMonitorFeature({ ...targets, mount, chatHost, debugHud });
    });
  }

  function loadWhenWanted(): void {
    if (!wanted) return;
    hud.preload();
    monitor?.preload();
  }

  const debugHud: DebugHud = {
    isEnabled: () => hud.peek()?.isEnabled() ?? wanted,
    setEnabled(on, options) {
      wanted = on;
      if (options.persist) persistDebugFlag(on);
      hud.peek()?.setEnabled(on, options);
      monitor?.peek()?.setDebugMonitorEnabled(on);
      loadWhenWanted();
    },
    toggle: () => debugHud.setEnabled(!debugHud.isEnabled(), { persist: true }),
    // Text logged before the HUD has loaded is dropped, not queued.
    log: (text) => hud.peek()?.log(text),
  };

  function bindDebugMonitor(targets: MonitorTargets): void {
    // A repeated bind keeps the first monitor and its targets.
    monitor ??= lazyMonitor(targets);
    loadWhenWanted();
  }

  loadWhenWanted();
  return { debugHud, bindDebugMonitor };
}
