import { defineConfig } from "@playwright/test";
import browserTests from "../playwright.config";

export default defineConfig({
  testMatch: "*.bench.ts",
  outputDir: "../test-results/bench",
  // Measures that run side by side would measure each other.
  workers: 1,
  timeout: 300_000,
  // Filling the client with a workload takes its time.
  expect: { timeout: 120_000 },
  reporter: "./support/table-reporter.ts",
  use: { ...browserTests.use, viewport: { width: 1440, height: 900 } },
});
