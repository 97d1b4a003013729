import { setTimeout as sleep } from "node:timers/promises";
import { expect, type Page } from "@playwright/test";
import { median } from "./figures";

const QUIET_SPAN_MS = 400;
const QUIET_WORK_MS = 8;
const HEAP_SAMPLE_GAP_MS = 50;

export interface Work {
  /** Everything: input handling, script, timers, style, layout and paint. */
  totalMs: number;
  scriptMs: number;
}

export function medianWork(samples: readonly Work[]): Work {
  const medianOf = (part: keyof Work) => median(samples.map((work) => work[part]));
  return { totalMs: medianOf("totalMs"), scriptMs: medianOf("scriptMs") };
}

/** Reads the browser's own counters for a page, from outside, so that measuring runs no code in it. */
export async function attachMeter(page: Page) {
  const session = await page.context().newCDPSession(page);
  // Time on the processor, not on the clock: other programs on the machine matter far less.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });

  async function readMetrics(): Promise<(name: string) => number> {
    const { metrics } = await session.send("Performance.getMetrics");
    return (name) => metrics.find((metric) => metric.name === name)?.value ?? Number.NaN;
  }

  /** The main thread's work from the action until `afterMs` past its end. */
  async function mainThread(action: () => unknown, afterMs: number): Promise<Work> {
    const before = await readMetrics();
    await action();
    await sleep(afterMs);
    const after = await readMetrics();
    const spentMs = (name: string) => (after(name) - before(name)) * 1000;
    return { totalMs: spentMs("TaskDuration"), scriptMs: spentMs("ScriptDuration") };
  }

  /** Waits for the page to finish its background work. */
  async function untilQuiet(spanMs = QUIET_SPAN_MS): Promise<void> {
    const idleWork = async () => (await mainThread(() => {}, spanMs)).totalMs;
    await expect.poll(idleWork, { intervals: [0], message: "the page comes to rest" }).toBeLessThan(QUIET_WORK_MS);
  }

  /** Script objects, the DOM's objects and the bytes of buffers. */
  async function heapBytes(): Promise<number> {
    const { usedSize, embedderHeapUsedSize, backingStorageSize } = await session.send("Runtime.getHeapUsage");
    return usedSize + embedderHeapUsedSize + backingStorageSize;
  }

  async function collectGarbage(): Promise<void> {
    // The DOM's objects die only in the collection after that of their wrappers.
    await session.send("HeapProfiler.collectGarbage");
    await session.send("HeapProfiler.collectGarbage");
  }

  /** What is still held once the garbage is gone. Nodes include those that have left the page. */
  async function retained(): Promise<{ heapBytes: number; nodes: number }> {
    await collectGarbage();
    return { heapBytes: await heapBytes(), nodes: (await readMetrics())("Nodes") };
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

  return { mainThread, untilQuiet, collectGarbage, retained, peakHeapGrowth };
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

/** Answers the longest task since the last call, in milliseconds on the clock; 0 when none took 50. */
export async function watchLongTasks(page: Page): Promise<() => Promise<number>> {
  const watch = await page.evaluateHandle(() => {
    const durations: number[] = [];
    const observer = new PerformanceObserver((list) => {
      durations.push(...list.getEntries().map(({ duration }) => duration));
    });
    observer.observe({ type: "longtask" });
    return { durations };
  });
  return () => watch.evaluate(({ durations }) => Math.max(0, ...durations.splice(0)));
}
