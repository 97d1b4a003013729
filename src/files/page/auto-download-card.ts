/*
 * Builds the settings card that holds one size limit each for photos, videos and other files, plus
 * a reset button. A choice or a reset goes through save, which hands a complete set of preferences
 * to onSave and then redraws from storage. The card itself writes nothing, so onSave must have
 * stored the preferences by the time it returns, or the selects jump back to the old limits.
 * Creation doesn't fill in the limits; that takes a call of refresh.
 */
import { buildBlock } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { setDisabled } from "../../core/dom/reconcile";
import { formatFileSize } from "../../core/format/files/file-size";
import type { AutoDownloadPrefs } from "../../core/model/files";
import { MIB } from "../../core/units";
import { DEFAULT_AUTO_DOWNLOAD_PREFS, loadAutoDownloadPrefs } from "../../persistence/file-cache/auto-download-prefs";
import { createSetting, renderCard, renderOption } from "./page-parts";

/**
 * Values are bytes, so the choice 3 becomes 3 * MIB, and 0 is the choice that downloads nothing.
 */
const AUTO_DOWNLOAD_SIZE_OPTIONS = [
  { label: "Не скачивать", value: 0 },
  ...[1, 3, 5, 10, 15, 30, 50].map((size) => ({ label: `${size} МБ`, value: size * MIB })),
];

const LIMITS = [
  { field: "photoMaxBytes", id: "auto-dl-photo", label: "Фото" },
  { field: "videoMaxBytes", id: "auto-dl-video", label: "Видео" },
  { field: "fileMaxBytes", id: "auto-dl-file", label: "Файлы (документы/аудио)" },
] as const;

const HINT =
  "Ограничивает фоновую подгрузку медиа/файлов в истории сообщений. По клику файл всегда можно скачать вручную.";

/** A stored limit that is none of the choices gets an option of its own. */
function syncAutoDownloadSelect(select: HTMLSelectElement, limit: number): void {
  const extra = select.querySelector<HTMLOptionElement>("[data-dynamic]");
  // With 7 * MIB stored, which is no regular choice, the first call adds an option and later calls
  // stop here.
  if (extra?.value === String(limit)) return;
  extra?.remove();
  if (AUTO_DOWNLOAD_SIZE_OPTIONS.some(({ value }) => value === limit)) return;
  const option = renderOption(`Текущее: ${formatFileSize(limit)}`, limit);
  option.dataset.dynamic = "1";
  select.prepend(option);
}

export function createAutoDownloadCard(getUserId: () => string | null, onSave: (prefs: AutoDownloadPrefs) => void) {
  function save(prefs: AutoDownloadPrefs): void {
    onSave(prefs);
    refresh();
  }

  const settings = LIMITS.map(({ field, id, label }) => {
    // Loaded afresh on each change, so that the other two limits are carried over as they stand
    // now.
    const onChange = (limit: number) => save({ ...loadAutoDownloadPrefs(getUserId()), [field]: limit });
    return { field, ...createSetting(id, label, AUTO_DOWNLOAD_SIZE_OPTIONS, onChange) };
  });
  const reset = buildButton("btn", "Сбросить", () => save({ ...DEFAULT_AUTO_DOWNLOAD_PREFS }));

  function refresh(): void {
    const userId = getUserId();
    const prefs = loadAutoDownloadPrefs(userId);
    for (const { field, select, show } of settings) {
      // Comes before show, which needs an option that matches the limit.
      syncAutoDownloadSelect(select, prefs[field]);
      show(prefs[field]);
      setDisabled(select, !userId);
    }
    setDisabled(reset, !userId);
  }

  const element = renderCard(
    "Автоскачивание",
    buildBlock("file-cache-hint", HINT),
    buildBlock("files-settings", ...settings.map((setting) => setting.element)),
    buildBlock("file-cache-actions", reset),
  );
  return { element, refresh };
}
