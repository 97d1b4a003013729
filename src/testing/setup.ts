import { afterAll, afterEach, vi } from "vitest";

// A browser ends a page's timers with the page. Those of Node outlive the test file, and would find no document.
const page = globalThis.document;
for (const name of ["setTimeout", "setInterval"] as const) {
  const start = globalThis[name];
  const startOnPage = (task: (...args: unknown[]) => void, delayMs?: number, ...args: unknown[]) =>
    start(() => globalThis.document === page && task(...args), delayMs);
  Object.assign(globalThis, { [name]: startOnPage });
}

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
