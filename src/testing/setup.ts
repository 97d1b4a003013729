import { afterAll, afterEach, vi } from "vitest";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  // Tests of the gateway and of the build run without a page.
  if (typeof document === "undefined") return;
  localStorage.clear();
  sessionStorage.clear();
  document.body.replaceChildren();
});

// A lazily loaded module that is still on its way must not arrive after the environment is gone.
afterAll(() => vi.dynamicImportSettled());
