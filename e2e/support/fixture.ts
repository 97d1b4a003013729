import { fileURLToPath } from "node:url";
import { type BrowserContext, type BrowserContextOptions, test as base, devices, type Page } from "@playwright/test";
import type { User } from "../../dev/gateway/data/records";
import { seedDemo } from "../../dev/gateway/demo/demo";
import type { Seeder } from "../../dev/gateway/demo/seeder";
import { listenOnLoopback } from "../../dev/gateway/gateway";
import { signIn } from "./sign-in";
import { APP_HOST, startTestGateway, type TestGateway } from "./test-gateway";

export const SITE_DIR = fileURLToPath(new URL("../../dist", import.meta.url));

const PHONE: BrowserContextOptions = {
  viewport: { width: 390, height: 844 },
  userAgent: devices["Pixel 7"].userAgent,
  isMobile: true,
  hasTouch: true,
};

/**
 * Playwright's own options (`viewport`, `hasTouch`, `permissions`, ...) and three more. `colorScheme` also chooses the
 * app's theme, which does not follow the system.
 */
interface DeviceOptions extends BrowserContextOptions {
  /** A narrow touch screen. */
  phone?: boolean;
  /** The address to open, such as "/?debug=1". */
  path?: string;
  /** Runs before the page loads: the place for init scripts, routes and the clock. */
  prepare?: (page: Page) => Promise<unknown>;
}

interface TestFixtures {
  gateway: TestGateway;
  /** Seed before opening the app, or pass `live: true` with a message. */
  seed: Seeder;
  anna: User;
  /** A contact of Anna's. */
  boris: User;
  /** The demo of `npm start`. It brings its own Anna and Boris: take them from it. */
  demo: Awaited<ReturnType<typeof seedDemo>>;
  /** Opens the app, signed out, in a browser profile of its own. */
  openApp: (options?: DeviceOptions) => Promise<Page>;
  /** Opens the app in a browser profile of its own and signs in. */
  openAs: (user: User, options?: DeviceOptions) => Promise<Page>;
  /** Uncaught errors of all pages. Any that are left at the end fail the test; `splice` out the expected ones. */
  pageErrors: Error[];
}

interface WorkerFixtures {
  /** Holds one port for the life of the worker's browser; each test runs a fresh gateway on it. */
  loopback: Awaited<ReturnType<typeof listenOnLoopback>>;
}

function collectErrors(context: BrowserContext, errors: Error[]): BrowserContext {
  return context.on("weberror", (event) => errors.push(event.error()));
}

/** Runs in the page. A theme that the test has chosen in the app since stays. */
function chooseTheme(theme: string): void {
  localStorage.tolvira_theme ??= theme;
}

export const test = base.extend<TestFixtures, WorkerFixtures>({
  loopback: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's needs from this pattern
    async ({}, use) => {
      const loopback = await listenOnLoopback(0);
      await use(loopback);
      loopback.server.close();
    },
    { scope: "worker" },
  ],

  launchOptions: [
    ({ launchOptions, loopback }, use) => {
      const rule = `--host-resolver-rules=MAP ${APP_HOST} 127.0.0.1:${loopback.port}`;
      return use({ ...launchOptions, args: [...(launchOptions.args ?? []), rule] });
    },
    { scope: "worker" },
  ],

  baseURL: `http://${APP_HOST}`,

  gateway: [
    async ({ loopback }, use) => {
      const gateway = startTestGateway(loopback.server, SITE_DIR);
      await use(gateway);
      await gateway.stop();
    },
    { auto: true },
  ],

  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's needs from this pattern
  pageErrors: async ({}, use) => {
    const errors: Error[] = [];
    await use(errors);
    base
      .expect(
        errors.map((error) => error.stack || error.message),
        "uncaught errors in the page",
      )
      .toEqual([]);
  },

  context: ({ context, pageErrors }, use) => use(collectErrors(context, pageErrors)),

  seed: ({ gateway }, use) => use(gateway.seed),
  demo: async ({ seed }, use) => use(await seedDemo(seed)),
  anna: ({ seed }, use) => use(seed.user("Анна", { handle: "@anna" })),

  boris: ({ seed, anna }, use) => {
    const boris = seed.user("Борис", { handle: "@boris" });
    seed.contacts(anna, boris);
    return use(boris);
  },

  openApp: async ({ browser, pageErrors }, use) => {
    const contexts: BrowserContext[] = [];
    await use(async ({ phone, path = "/", prepare, ...options } = {}) => {
      const context = collectErrors(await browser.newContext({ ...(phone && PHONE), ...options }), pageErrors);
      contexts.push(context);
      const page = await context.newPage();
      if (options.colorScheme) await page.addInitScript(chooseTheme, options.colorScheme);
      await prepare?.(page);
      await page.goto(path);
      return page;
    });
    await Promise.all(contexts.map((context) => context.close()));
  },

  openAs: ({ openApp }, use) =>
    use(async (user, options) => {
      const page = await openApp(options);
      await signIn(page, user);
      return page;
    }),
});
