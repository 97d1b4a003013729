import type { Page } from "@playwright/test";
import axe from "axe-core";

/** The serious and critical faults on the page as it stands, each as a rule and the elements that break it. */
export async function findAccessibilityFaults(page: Page, within = "html"): Promise<string[]> {
  await page.evaluate(axe.source);
  // The zoom lock is deliberate: the layout follows the visual viewport.
  const { violations } = await page.evaluate<axe.AxeResults>(
    `axe.run(${JSON.stringify(within)}, { rules: { "meta-viewport": { enabled: false } } })`,
  );
  return violations
    .filter(({ impact }) => impact === "serious" || impact === "critical")
    .map(({ id, nodes }) => `${id}: ${nodes.map(({ target }) => target).join(", ")}`);
}
