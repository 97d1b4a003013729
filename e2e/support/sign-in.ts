import { expect, type Page } from "@playwright/test";
import type { User } from "../../dev/gateway/data/records";
import { signInPage } from "./locators";
import { PASSWORD } from "./test-gateway";

/** Signs in through the form. A browser keeps its session in memory only, so every page load needs this. */
export async function signIn(page: Page, user: User): Promise<void> {
  const screen = signInPage(page);
  const submit = screen.locator("button[type=submit]");
  // The client enables the button when it has connected.
  await expect(submit).toBeEnabled();
  await screen.getByRole("button", { name: "Вход", exact: true }).click();

  const id = page.locator("#auth-id");
  if ((await id.inputValue()) !== user.id) {
    if (await id.isHidden()) await screen.getByRole("button", { name: "Другой аккаунт" }).click();
    await id.fill(user.id);
  }
  await page.locator("#auth-pw").fill(PASSWORD);
  await submit.click();
  await expect(screen).toBeHidden();
  await expect(page.locator(".boot")).toBeHidden();
}

export async function reloadAs(page: Page, user: User): Promise<void> {
  await page.reload();
  await signIn(page, user);
}

/** Another tab of the page's browser profile, signed in when a user is given. */
export async function openTab(page: Page, user?: User): Promise<Page> {
  const tab = await page.context().newPage();
  await tab.goto("/");
  if (user) await signIn(tab, user);
  return tab;
}
