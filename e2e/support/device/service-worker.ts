import type { Page, Worker } from "@playwright/test";
import type { MessageToWorker } from "../../../src/core/platform/service-worker/protocol";

export async function waitForWorker(page: Page): Promise<void> {
  await page.waitForFunction(() => navigator.serviceWorker.controller?.state === "activated");
}

/** The worker itself, to run code in. */
export async function findWorker(page: Page): Promise<Worker> {
  await waitForWorker(page);
  const context = page.context();
  return context.serviceWorkers()[0] ?? context.waitForEvent("serviceworker");
}

export async function tellWorker(page: Page, message: MessageToWorker): Promise<void> {
  await page.evaluate((data) => navigator.serviceWorker.controller?.postMessage(data), message);
}

/** Posts to the share target from the page, as the system's share sheet does. Files hold their own names. */
export async function submitShare(page: Page, action: string, text: string, fileNames: string[] = []): Promise<void> {
  const arrived = page.waitForEvent("load");
  await page.evaluate(
    (share) => {
      const { action } = share;
      const form = document.createElement("form");
      Object.assign(form, { action, method: "POST", enctype: "multipart/form-data" });
      form.addEventListener("formdata", ({ formData }) => {
        formData.set("text", share.text);
        for (const name of share.fileNames) formData.append("files", new File([name], name));
      });
      document.body.appendChild(form).submit();
    },
    { action, text, fileNames },
  );
  await arrived;
}

/** For `prepare`: with no worker to answer from its cache, every module is fetched where `page.route` sees it. */
export function withoutServiceWorker(page: Page): Promise<unknown> {
  return page.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, "serviceWorker"));
}
