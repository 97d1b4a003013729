import { scheduleIdle } from "../../core/async/idle";
import { lazyModule } from "../../core/async/lazy-module";
import { recoverFromLazyImportError } from "../../core/platform/updates/lazy-import-recovery";
import type { RecordersOptions } from "../../files/recorders/install-recorders";

/** Loads the recorders at idle time. A press or a click that comes earlier is repeated once they listen. */
export function loadRecordersWhenIdle(options: RecordersOptions): void {
  const waiting = new AbortController();
  const { signal } = waiting;
  let missed: { button: HTMLElement; event: MouseEvent } | null = null;

  const recorders = lazyModule(
    async () => {
      const { installRecorders } = await import("../../files/recorders/install-recorders");
      waiting.abort();
      installRecorders(options);
      missed?.button.dispatchEvent(new PointerEvent(missed.event.type, missed.event));
      return true;
    },
    {
      onError: (error) => {
        missed = null;
        recoverFromLazyImportError(error, "recorders");
      },
    },
  );

  /** A press that is over cannot be held any more; its click, if it has one, follows. */
  function forgetPress(): void {
    if (missed?.event.type === "pointerdown") missed = null;
  }

  for (const button of [options.voiceBtn, options.videoNoteBtn]) {
    const remember = (event: MouseEvent) => {
      missed = { button, event };
      recorders.preload();
    };
    button.addEventListener("pointerdown", remember, { signal });
    button.addEventListener("click", remember, { signal });
  }
  for (const type of ["pointerup", "pointercancel"])
    window.addEventListener(type, forgetPress, { signal, capture: true });
  scheduleIdle(recorders.keepTrying);
}
