import { defineConfig } from "@playwright/test";

// Playwright cannot drive a Firefox that it has not built itself, so it only runs the test here.
export default defineConfig({
  testMatch: "journey.ts",
  outputDir: "../../test-results/firefox",
  retries: 1,
  timeout: 120_000,
  expect: { timeout: 15_000 },
  reporter: "list",
});
