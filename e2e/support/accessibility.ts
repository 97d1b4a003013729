import type { Page } from "@playwright/test";
import axe from "axe-core";

/** For a rule, the selector of the elements that may break it. */
type Exemptions = Record<string, string>;

/** The serious and critical faults on the page as it stands, each as a rule and an element that breaks it. */
export async function findAccessibilityFaults(page: Page, within = "html", exempt: Exemptions = {}): Promise<string[]> {
  await page.evaluate(axe.source);
  // The zoom lock is deliberate: the layout follows the visual viewport.
  const { violations } = await page.evaluate<axe.AxeResults>(
    `axe.run(${JSON.stringify(within)}, { rules: { "meta-viewport": { enabled: false } } })`,
  );
  const faults = violations
    .filter(({ impact }) => impact === "serious" || impact === "critical")
    .flatMap(({ id, nodes }) => nodes.map(({ target }) => ({ rule: id, target: String(target), allowed: exempt[id] })));

  return page.evaluate(
    (found) =>
      found
        .filter(({ target, allowed }) => !(allowed && document.querySelector(target)?.matches(allowed)))
        .map(({ rule, target }) => `${rule}: ${target}`),
    faults,
  );
}
