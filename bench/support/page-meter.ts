import { setTimeout as sleep } from "node:timers/promises";
import { expect, type Page } from "@playwright/test";

const QUIET_SPAN_MS = 400;
const QUIET_WORK_MS = 8;
const HEAP_SAMPLE_GAP_MS = 50;

/** Reads the browser's own counters for a page, from outside, so that measuring runs no code in it. */
export async function attachMeter(page: Page) {
  const session = await page.context().newCDPSession(page);
  // Time on the processor, not on the clock: other programs on the machine matter far less.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });

  async function readMetric(name: string): Promise<number> {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find((metric) => metric.name === name)?.value ?? Number.NaN;
  }

  /** All that the main thread does (script, style, layout, paint, timers) from the action until `afterMs` past its end. */
  async function mainThreadMs(action: () => unknown, afterMs: number): Promise<number> {
    const before = await readMetric("TaskDuration");
    await action();
    await sleep(afterMs);
    return ((await readMetric("TaskDuration")) - before) * 1000;
  }

  /** Waits for the page to finish its background work. */
  async function untilQuiet(): Promise<void> {
    const idleWork = () => mainThreadMs(() => {}, QUIET_SPAN_MS);
    await expect.poll(idleWork, { intervals: [0], message: "the page comes to rest" }).toBeLessThan(QUIET_WORK_MS);
  }

  /** Script objects, the DOM's objects and the bytes of buffers. */
  async function heapBytes(): Promise<number> {
    const { usedSize, embedderHeapUsedSize, backingStorageSize } = await session.send("Runtime.getHeapUsage");
    return usedSize + embedderHeapUsedSize + backingStorageSize;
  }

  /** What is still held once the garbage is gone. Nodes include those that have left the page. */
  async function retained(): Promise<{ heapBytes: number; nodes: number }> {
    // The DOM's objects die only in the collection after that of their wrappers.
    await session.send("HeapProfiler.collectGarbage");
    await session.send("HeapProfiler.collectGarbage");
    return { heapBytes: await heapBytes(), nodes: await readMetric("Nodes") };
  }

  /** How far the heap, garbage included, rises during the action. */
  async function peakHeapGrowth(action: () => Promise<unknown>): Promise<number> {
    const before = (await retained()).heapBytes;
    const done = action().then(() => true);
    let peak = before;
    do peak = Math.max(peak, await heapBytes());
    while (!(await Promise.race([done, sleep(HEAP_SAMPLE_GAP_MS)])));
    return peak - before;
  }

  return { mainThreadMs, untilQuiet, retained, peakHeapGrowth };
}

export type PageMeter = Awaited<ReturnType<typeof attachMeter>>;

/** Milliseconds on the clock from the next event of this type until the frame after it has been drawn. */
export async function timeToFrame(page: Page, type: string, action: () => Promise<unknown>): Promise<number> {
  const timing = await page.evaluateHandle((eventType) => {
    const elapsed = new Promise<number>((resolve) => {
      const onEvent = () => {
        const start = performance.now();
        const afterFrame = () => resolve(performance.now() - start);
        // A message posted in an animation frame is the first task after that frame's layout and paint.
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = afterFrame;
        requestAnimationFrame(() => port2.postMessage(null));
      };
      window.addEventListener(eventType, onEvent, { capture: true, once: true });
    });
    return { elapsed };
  }, type);
  await action();
  return timing.evaluate(({ elapsed }) => elapsed);
}
