/*
 * Decides when the open chat's previews are loaded, and leaves the loading to the preview loader.
 * There are two paths: a pass over what is visible, run at most once per frame, and a debounced
 * warm-up that goes through recent messages, newest first. The warm-up remembers which messages it
 * last covered and does not overlap itself. Both paths share one loader, which
 * `resetPreviewWarmup` resets together with the warm-up's own memory.
 */
import { createDebouncer } from "../../core/async/debounce";
import { oncePerFrame } from "../../core/async/next-frame";
import { detectFileKind } from "../../core/format/files/file-kind";
import { uniqueBy } from "../../core/lists";
import type { AppState } from "../../core/model/app-state";
import { type ChatMessage, fileOf } from "../../core/model/message";
import { getSelectedChatKeyAllowingMenu } from "../../core/model/state/selected-chat";
import { convoSig } from "../../core/model/state/signatures";
import { isPageHidden } from "../../core/platform/tab-probes";
import { MIB } from "../../core/units";
import { getHistorySync } from "../../persistence/history/history-sync";
import { findTransfer, originOf, toFileMeta } from "../transfers/known-file";
import { canBackgroundPrefetch } from "../transfers/requests/prefetch-gate";
import { createPreviewLoader, type PreviewCandidate, type PreviewLoaderOptions } from "./preview-loader";
import { createVisiblePass, type VisiblePreviewsOptions } from "./visible-previews";

const PREVIEW_WARMUP_DEBOUNCE_MS = 120;
const PREVIEW_WARMUP_SCAN_MESSAGES = 160;
const PREVIEW_WARMUP_MAX_ITEMS = 30;
const PREVIEW_PREFETCH_MAX_BYTES = 24 * MIB;

/**
 * The empty list makes `flatMap` skip messages without a file and files that have no kind of
 * preview.
 */
function candidateOf(message: ChatMessage): PreviewCandidate | [] {
  const file = fileOf(message);
  if (!file?.fileId) return [];
  const kind = detectFileKind(file.name, file.mime);
  return kind === "file" ? [] : { ...toFileMeta(file), fileId: file.fileId, kind, origin: originOf(message) };
}

/** Makes the open chat's previews fill in by themselves: those on screen at once, its newest ones ahead of time. */
export function createPreviewAutoFetchFeature(options: PreviewLoaderOptions & VisiblePreviewsOptions) {
  const { store, deviceCaps, chatHost } = options;
  const loader = createPreviewLoader(options);
  const autoFetchVisiblePreviews = createVisiblePass(options, loader, scheduleAutoFetchVisiblePreviews);
  const warmupTimer = createDebouncer(() => void warmupCachedPreviews(), PREVIEW_WARMUP_DEBOUNCE_MS);
  const visibleFrame = oncePerFrame(() => {
    // Cleared before the pass starts, so a request made while it runs counts as pending again.
    visibleScheduled = false;
    void autoFetchVisiblePreviews();
  });
  let visibleScheduled = false;
  let warmingUp = false;
  let lastWarmedUp = "";

  function scheduleAutoFetchVisiblePreviews(): void {
    visibleScheduled = true;
    visibleFrame.schedule();
  }

  function isWorthWarmingUp(state: AppState, candidate: PreviewCandidate): boolean {
    if (findTransfer(state, candidate.fileId)?.url) return false;
    // A file wanted in full is worth loading even if its thumbnail is there. Any other file is
    // worth it only while it has no thumbnail and fits the restore limit.
    if (loader.wantsInFull(candidate)) return true;
    return loader.fitsRestoreLimit(candidate) && !state.fileThumbs[candidate.fileId];
  }

  function mayPrefetch(candidate: PreviewCandidate): boolean {
    // The size limit holds for everything but videos: a photo of 30 MiB is not prefetched, while a
    // video of that size goes on to the other checks.
    const fits = candidate.kind === "video" || candidate.size <= PREVIEW_PREFETCH_MAX_BYTES;
    // Reads the store afresh, because the loader may ask some time after the warm-up took its
    // snapshot.
    const allowed = canBackgroundPrefetch(store.get(), deviceCaps, { requireLeader: true });
    return fits && allowed && loader.wantsInFull(candidate);
  }

  /** Needs no connection: the cache answers offline too. */
  async function warmupCachedPreviews(): Promise<void> {
    const state = store.get();
    const chatKey = getSelectedChatKeyAllowingMenu(state);
    if (warmingUp || !state.authed || !chatKey || isPageHidden() || getHistorySync(state, chatKey).loading) return;
    const messages = state.conversations[chatKey] ?? [];
    // The chat key is part of the signature, so going to another chat and back warms it up again.
    const signature = `${chatKey} ${convoSig(messages)}`;
    if (messages.length === 0 || signature === lastWarmedUp) return;

    // Set before loading and after the early returns. A warm-up that was turned away can therefore
    // run later for the same messages, while one that has begun is not repeated until they change.
    lastWarmedUp = signature;
    warmingUp = true;
    // Of 200 messages only the last 160 are looked at. Reversing puts the newest first, so they
    // are the ones that survive the cut to 30.
    const newestFirst = messages.slice(-PREVIEW_WARMUP_SCAN_MESSAGES).reverse().flatMap(candidateOf);
    const candidates = uniqueBy(newestFirst, ({ fileId }) => fileId)
      .filter((candidate) => isWorthWarmingUp(state, candidate))
      .slice(0, PREVIEW_WARMUP_MAX_ITEMS);
    await loader.load(candidates, "prefetch", mayPrefetch).finally(() => {
      warmingUp = false;
    });
  }

  // Cancels the timer as well, so that a warm-up scheduled earlier does not run after the reset.
  function resetPreviewWarmup(): void {
    warmupTimer.cancel();
    warmingUp = false;
    lastWarmedUp = "";
    loader.reset();
  }

  // A picture that fails to decode changes no state, so nothing else would start the pass that finds it.
  chatHost.addEventListener("error", scheduleAutoFetchVisiblePreviews, { capture: true });

  return {
    scheduleAutoFetchVisiblePreviews,
    scheduleWarmupCachedPreviews: () => warmupTimer.scheduleOnce(),
    // Covers a running warm-up and a visible pass that is still waiting for its frame, but not a
    // visible pass that has already started.
    hasPendingActivityForUpdate: () => warmingUp || visibleScheduled,
    hasGivenUp: loader.hasGivenUp,
    resetPreviewWarmup,
  };
}
