/*
 * Builds the cards for the two device caches, files and message history, each with a line of
 * figures, its settings and a button that empties it. Both ask getUserId anew on each action, so
 * one card serves whoever is signed in at the time. The file card reads its figures at once, and
 * its refresh may also begin an overdue clean-up, which reports back through onContentChanged. The
 * history card has to wait for its figures, so it runs one count at a time and remembers whether
 * another was asked for meanwhile.
 */
import { buildBlock } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { setDisabled, setText } from "../../core/dom/reconcile";
import { formatFileSize } from "../../core/format/files/file-size";
import { getFileBlobCacheStats } from "../../persistence/file-cache/blob-index";
import {
  FILE_CACHE_AUTO_CLEAN_OPTIONS,
  FILE_CACHE_SIZE_OPTIONS,
  type FileCachePrefs,
  loadFileCachePrefs,
  saveFileCachePrefs,
} from "../../persistence/file-cache/cache-prefs";
import { cleanupFileBlobCache, clearFileBlobCache } from "../../persistence/file-cache/cache-removal";
import {
  HISTORY_CACHE_KEEP_OPTIONS,
  loadHistoryCachePrefs,
  saveHistoryCachePrefs,
} from "../../persistence/message-cache/cache-prefs";
import { clearHistoryCacheForUser, getHistoryCacheStats } from "../../persistence/message-cache/history-cache";
import { createSetting, renderCard } from "./page-parts";

const SIGNED_OUT = "Кэш доступен после входа.";
/**
 * A share of the limit: out of 100 MB, the warning starts at 85 MB.
 */
const FILE_CACHE_WARNING_SHARE = 0.85;
const HISTORY_WARNING_SHARE = 0.92;
const FILE_CACHE_HINT = "Кэш нужен, чтобы не скачивать файлы повторно. Автоочистка удаляет старые файлы по сроку.";
const HISTORY_HINT =
  "Хранит последние сообщения в IndexedDB, чтобы чаты открывались быстрее и не приходилось скачивать историю повторно.";

/** Null while nobody is signed in. */
type GetUserId = () => string | null;

/**
 * Leaving out isNearLimit also takes an earlier warning off the line, as the signed-out text
 * needs.
 */
function showInfo(line: HTMLElement, text: string, isNearLimit = false): void {
  setText(line, text);
  line.classList.toggle("file-cache-warning", isNearLimit);
}

/**
 * Loads, merges and saves without a pause, so fields outside the change keep their stored values.
 */
function changePrefs(userId: string, change: Partial<FileCachePrefs>): void {
  saveFileCachePrefs(userId, { ...loadFileCachePrefs(userId), ...change });
}

/** `onContentChanged` is told when files may have left the cache. */
export function createFileCacheCard(getUserId: GetUserId, onContentChanged: () => void) {
  const info = buildBlock("file-cache-info", "—");
  const limit = createSetting("file-cache-limit", "Лимит кэша", FILE_CACHE_SIZE_OPTIONS, (maxBytes) => {
    // A new size limit is applied at once but leaves lastCleanAt alone, so the automatic period
    // runs on.
    void cleanUp({ maxBytes, userSetMaxBytes: true }, false);
  });
  const cleaning = createSetting("file-cache-clean", "Автоочистка", FILE_CACHE_AUTO_CLEAN_OPTIONS, (autoCleanMs) => {
    // A new period cleans at once and is counted from the end of that clean-up.
    void cleanUp({ autoCleanMs, userSetAutoCleanMs: true }, true);
  });
  const clear = buildButton("btn btn-danger", "Очистить кэш", () => {
    const userId = getUserId();
    if (userId) void clearFileBlobCache(userId).then(onContentChanged);
  });
  /** The automatic clean-up that was last begun, named by its user and the time of the one before it. */
  let begunCleanup = "";

  // Stores the change first and then reads the preferences back, so the clean-up works with the
  // new value beside the stored other one. The listener is told last, when the figures it will
  // read are final.
  async function cleanUp(change: Partial<FileCachePrefs>, restartsPeriod: boolean): Promise<void> {
    const userId = getUserId();
    if (!userId) return;
    changePrefs(userId, change);
    const { maxBytes, autoCleanMs } = loadFileCachePrefs(userId);
    await cleanupFileBlobCache(userId, { maxBytes, ttlMs: autoCleanMs });
    // Written after the clean-up has finished; one that fails leaves the old time in place.
    if (restartsPeriod) changePrefs(userId, { lastCleanAt: Date.now() });
    onContentChanged();
  }

  // A period of 0 switches automatic cleaning off. With a period of 7 days and the last cleaning 8
  // days ago, a clean-up starts. Refreshes that come while it runs still find the old lastCleanAt,
  // build the same key and stop, so it isn't begun twice.
  function cleanUpIfDue(userId: string, { autoCleanMs, lastCleanAt }: FileCachePrefs): void {
    const cleanup = `${userId}:${lastCleanAt}`;
    if (autoCleanMs === 0 || Date.now() - lastCleanAt < autoCleanMs || cleanup === begunCleanup) return;
    begunCleanup = cleanup;
    void cleanUp({}, true);
  }

  function refreshFileCacheInfo(): void {
    const userId = getUserId();
    for (const control of [limit.select, cleaning.select, clear]) setDisabled(control, !userId);
    if (!userId) {
      showInfo(info, SIGNED_OUT);
      return;
    }
    const prefs = loadFileCachePrefs(userId);
    const { totalBytes, count } = getFileBlobCacheStats(userId);
    limit.show(prefs.maxBytes);
    cleaning.show(prefs.autoCleanMs);
    const text = `Используется: ${formatFileSize(totalBytes)} / ${formatFileSize(prefs.maxBytes)} · файлов: ${count}`;
    showInfo(info, text, totalBytes >= prefs.maxBytes * FILE_CACHE_WARNING_SHARE);
    // Comes last, and cannot loop: the clean-up waits before it reports, so this refresh is over
    // by then.
    cleanUpIfDue(userId, prefs);
  }

  const element = renderCard(
    "Кэш файлов",
    info,
    buildBlock("files-settings", limit.element, cleaning.element),
    buildBlock("file-cache-hint", FILE_CACHE_HINT),
    buildBlock("file-cache-actions", clear),
  );
  return { element, refresh: refreshFileCacheInfo };
}

export function createHistoryCacheCard(getUserId: GetUserId) {
  const info = buildBlock("file-cache-info", "—");
  const choices = HISTORY_CACHE_KEEP_OPTIONS.map(({ label, keep }) => ({ label, value: keep }));
  const limit = createSetting("history-cache-limit", "Лимит на чат", choices, (keepLatestPerConvo) => {
    const userId = getUserId();
    if (userId) saveHistoryCachePrefs(userId, { keepLatestPerConvo, userSetKeepLatestPerConvo: true });
    refreshHistoryCacheInfo();
  });
  const clear = buildButton("btn btn-danger", "Очистить кэш истории", () => {
    // Forgets the old figures, so that the recount shows its waiting text in their place.
    shownFor = null;
    void clearHistoryCacheForUser(getUserId()).then(refreshHistoryCacheInfo);
  });
  /** Whose figures stand on the line. They stay during a recount, which would otherwise make it flicker. */
  let shownFor: string | null = null;
  // The count under way, or null. A refresh that arrives meanwhile sets its flag rather than
  // starting a second count.
  let counting: { again: boolean } | null = null;

  async function count(userId: string): Promise<void> {
    const run = { again: false };
    counting = run;
    if (shownFor !== userId) showInfo(info, "Считаем…");
    const { messages, convos } = (await getHistoryCacheStats(userId)) ?? { messages: 0, convos: 0 };
    // Must be reset before the refresh below, which would otherwise just flag this finished run
    // and count nothing.
    counting = null;
    // The user may have changed during the wait; figures of the earlier one are then dropped.
    if (getUserId() === userId) {
      // Read after the wait, so a limit changed during the count is already the one shown.
      const keep = loadHistoryCachePrefs(userId).keepLatestPerConvo;
      // With 4 chats and 500 messages kept in each, the warning starts at 1840 of 2000. An empty
      // cache needs the check on convos, since 0 >= 0 would warn.
      const isNearLimit = convos > 0 && messages >= convos * keep * HISTORY_WARNING_SHARE;
      showInfo(info, `Сообщений: ${messages} · чатов: ${convos} · лимит: ${keep}/чат`, isNearLimit);
      shownFor = userId;
    }
    if (run.again) refreshHistoryCacheInfo();
  }

  function refreshHistoryCacheInfo(): void {
    const userId = getUserId();
    for (const control of [limit.select, clear]) setDisabled(control, !userId);
    if (!userId) {
      shownFor = null;
      showInfo(info, SIGNED_OUT);
      return;
    }
    limit.show(loadHistoryCachePrefs(userId).keepLatestPerConvo);
    // However many refreshes arrive during one count, they lead to a single recount after it.
    if (counting) counting.again = true;
    else void count(userId);
  }

  const element = renderCard(
    "Кэш истории",
    info,
    limit.element,
    buildBlock("file-cache-hint", HISTORY_HINT),
    buildBlock("file-cache-actions", clear),
  );
  return { element, refresh: refreshHistoryCacheInfo };
}
