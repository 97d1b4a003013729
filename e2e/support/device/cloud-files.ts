import type { Page } from "@playwright/test";

/**
 * For `prepare`: every chosen file lies in the cloud. As on Android, it can be read once, from its first byte to its last,
 * and begins to come when the test calls `fetchFromCloud` in the page.
 */
export function withFilesInCloud(page: Page): Promise<unknown> {
  return page.context().addInitScript(() => {
    const isFetched = new Promise<void>((resolve) => {
      Object.assign(window, { fetchFromCloud: resolve });
    });
    const nothing = () => new Blob();
    const isInCloud = (bytes: Blob) => Object.hasOwn(bytes, "slice");
    const { createObjectURL } = URL;
    URL.createObjectURL = (bytes: Blob) => createObjectURL(isInCloud(bytes) ? nothing() : bytes);

    function moveToCloud(file: File): void {
      const content = file.arrayBuffer();
      function stream() {
        file.stream = () => nothing().stream();
        return new ReadableStream({
          async start(controller) {
            await isFetched;
            controller.enqueue(new Uint8Array(await content));
            controller.close();
          },
        });
      }
      Object.assign(file, { stream, slice: nothing });
    }

    const onChange = ({ target }: Event) => {
      if (target instanceof HTMLInputElement) for (const file of target.files ?? []) moveToCloud(file);
    };
    window.addEventListener("change", onChange, { capture: true });
  });
}
