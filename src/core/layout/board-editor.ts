/*
 * Builds the editor for board news: a formatting toolbar, a row for scheduling, a list of
 * scheduled items, a preview and the publish button. It only creates elements and attaches no
 * listeners; the buttons carry their meaning in `data-action`. `buildInputArea` places the wrapper
 * above the composer row and passes the other handles on. The preview body and the schedule list
 * start empty.
 */
import { buildElement } from "../dom/build-element";

const SCHEDULE_HINT =
  "Можно запланировать на ближайшие 7 дней (по вашему времени). Best‑effort: отправка произойдёт, пока приложение открыто (или при следующем запуске, если время уже наступило).";

/**
 * Each entry holds the action's suffix, the title and the glyph: "heading" makes a button "H" with
 * the action "board-tool-heading".
 */
const FORMAT_TOOLS = [
  ["heading", "Заголовок (#)", "H"],
  ["list", "Список (•)", "•"],
  ["quote", "Цитата (>)", "❝"],
  ["divider", "Разделитель (—)", "—"],
] as const;

/**
 * These buttons all show "##", so only the title and the kind's class tell them apart. "added"
 * yields the class "kind-added" and the action "board-tool-kind-added", so renaming a kind changes
 * both.
 */
const SECTION_TOOLS = [
  ["added", "Секция (зелёный)"],
  ["improved", "Секция (синий)"],
  ["fixed", "Секция (жёлтый)"],
  ["notes", "Секция (нейтр.)"],
] as const;

/**
 * `attributes` is spread last, so a key given there replaces the default `type` or `data-action`,
 * and a `class` would drop "btn" too.
 */
function editorButton(classes: string, action: string, text: string, attributes: Record<string, string> = {}) {
  return buildElement("button", { class: `btn ${classes}`, type: "button", "data-action": action, ...attributes }, [
    text,
  ]);
}

function buildToolbar() {
  return buildElement(
    "div",
    { class: "board-editor-toolbar", role: "toolbar", "aria-label": "Форматирование новости" },
    [
      ...FORMAT_TOOLS.map(([tool, title, glyph]) =>
        editorButton("btn-icon board-editor-tool", `board-tool-${tool}`, glyph, { title, "aria-label": title }),
      ),
      buildElement("span", { class: "board-editor-sep", "aria-hidden": "true" }),
      ...SECTION_TOOLS.map(([kind, title]) =>
        editorButton(`board-editor-tool board-editor-kind kind-${kind}`, `board-tool-kind-${kind}`, "##", {
          title,
          "aria-label": title,
        }),
      ),
    ],
  );
}

export function buildBoardEditor() {
  const boardEditorToolbar = buildToolbar();
  // The visible caption "Публикация" is a plain `div` that is not tied to the field, so the
  // `aria-label` gives the field its name.
  const boardScheduleInput = buildElement("input", {
    class: "board-editor-datetime",
    id: "board-editor-schedule-at",
    "aria-label": "Публикация",
    "data-ios-assistant": "strict",
    autocomplete: "off",
  });
  const boardScheduleBtn = editorButton("board-editor-schedule-btn", "board-schedule-add", "Запланировать");
  const boardScheduleClearBtn = editorButton("board-editor-schedule-clear", "board-schedule-clear", "Сброс");
  const boardScheduleList = buildElement("div", { class: "board-editor-schedule-list" });
  const boardEditorPreviewBody = buildElement("div", { class: "board-editor-preview-body" });
  const boardEditorPreview = buildElement("div", { class: "board-editor-preview" }, [
    buildElement("div", { class: "board-editor-preview-title" }, ["Предпросмотр"]),
    boardEditorPreviewBody,
  ]);
  const boardPublishBtn = editorButton("btn-primary board-editor-publish", "board-publish", "Опубликовать");

  // Starts hidden; the composer's button with the action "board-editor-toggle" stands outside this
  // wrapper, so it stays reachable while the editor is closed.
  const boardEditorWrap = buildElement("div", { class: "board-editor hidden", id: "board-editor" }, [
    boardEditorToolbar,
    buildElement("div", { class: "board-editor-schedule" }, [
      buildElement("div", { class: "board-editor-schedule-label" }, ["Публикация"]),
      boardScheduleInput,
      boardScheduleBtn,
      boardScheduleClearBtn,
    ]),
    buildElement("div", { class: "board-editor-schedule-hint" }, [SCHEDULE_HINT]),
    boardScheduleList,
    boardEditorPreview,
    buildElement("div", { class: "board-editor-actions" }, [boardPublishBtn]),
  ]);

  // `buildInputArea` spreads this object after its own buttons, so a name used in both would
  // replace the button's handle.
  return {
    boardEditorWrap,
    boardEditorToolbar,
    boardEditorPreview,
    boardEditorPreviewBody,
    boardScheduleInput,
    boardScheduleBtn,
    boardScheduleClearBtn,
    boardScheduleList,
    boardPublishBtn,
  };
}
