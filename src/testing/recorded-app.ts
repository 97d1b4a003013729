import { vi } from "vitest";
import { type AppContext, createAppContext } from "../app/app-context";
import { membersOnDemand } from "../core/async/late-bound";
import { createAppLayout } from "../core/layout/app-layout";
import type { Store } from "../core/store";

/** The context of an app whose features do nothing but record how they were called. */
export function recordedApp(store: Store): AppContext {
  const root = document.createElement("div");
  const features = membersOnDemand<AppContext["features"]>(() => membersOnDemand(() => vi.fn()));
  return { ...createAppContext(root, store, createAppLayout(root, { iosStandalone: false })), features };
}
