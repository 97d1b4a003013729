import { createHash } from "node:crypto";
import { expect, type Locator, type Page } from "@playwright/test";
import type { TestGateway } from "./test-gateway";

export const MIB = 1024 * 1024;

export function sha256(bytes: Buffer): string {
  return createHash("sha256").update(bytes).digest("hex");
}

export function fileRow(page: Page, name: string): Locator {
  return page.locator(".file-row").filter({ hasText: name });
}

/** Sends the files of the open dialog. */
export async function confirmFiles(page: Page): Promise<void> {
  await page.locator(".modal-file-send").getByRole("button", { name: "Отправить" }).click();
}

/** Hands a file to the open chat as the service worker does for the system's share sheet, and confirms it. */
export async function shareFile(page: Page, name: string, type: string, bytes: Buffer): Promise<void> {
  await page.evaluate(
    ({ name, type, base64 }) => {
      const file = new File([Uint8Array.from(atob(base64), (char) => char.charCodeAt(0))], name, { type });
      window.dispatchEvent(new CustomEvent("tolvira:pwa-share", { detail: { files: [file] } }));
    },
    { name, type, base64: bytes.toString("base64") },
  );
  await confirmFiles(page);
}

/** The digest of the file that was offered last, once the server has all of it. */
export function newestDigest({ db }: TestGateway) {
  return [...db.files.values()].at(-1)?.sha256;
}

/** The digest of the bytes that the page holds for the file of a row, once it holds any. */
export async function heldDigest(row: Locator): Promise<string> {
  const control = row.locator("[data-url]").first();
  await expect(control).toBeAttached();
  return control.evaluate(async (element) => {
    const bytes = await (await fetch(element.dataset.url ?? "")).arrayBuffer();
    const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", bytes));
    return Array.from(digest, (byte) => byte.toString(16).padStart(2, "0")).join("");
  });
}
