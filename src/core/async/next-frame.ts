/** Runs `task` on the next animation frame, once, however often it was asked for in between. */
export function oncePerFrame(task: () => void) {
  let frame: number | null = null;

  function run(): void {
    frame = null;
    task();
  }

  function schedule(): void {
    frame ??= requestAnimationFrame(run);
  }

  function cancel(): void {
    if (frame !== null) cancelAnimationFrame(frame);
    frame = null;
  }

  return { schedule, cancel };
}
