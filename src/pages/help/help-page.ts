/*
 * Builds the help page: instructions, installation notes, hotkeys and release notes under a line
 * with the version and the connection. The sections are chosen once, at creation, by the kind of
 * device and by whether a desktop updates bridge exists. Later updates touch only the version line
 * and, when the shown version changes, the release notes.
 */
import { buildBlock, buildElement, type Child } from "../../core/dom/build-element";
import { setText } from "../../core/dom/reconcile";
import { joinDetails } from "../../core/format/details";
import { NO_LABEL } from "../../core/format/labels";
import { buildPage } from "../../core/layout/page-frame";
import type { PageHandle } from "../../core/layout/page-handle";
import type { AppState, ConnectionState } from "../../core/model/app-state";
import { isMobileLikeUi } from "../../core/platform/device/device-traits";
import { getDesktopUpdatesBridge } from "../../core/platform/shells/desktop-bridge";
import { parseBuildId } from "../../core/platform/updates/build-id";
import { createChangeDetector } from "../../core/same-inputs";
import { renderChangelog } from "./changelog";
import {
  AFTER_INSTALLATION,
  HELP_HOTKEYS,
  ID_EXAMPLE,
  INSTALLATION,
  KEYBOARD_INSTRUCTIONS,
  TOUCH_INSTRUCTIONS,
  TOUCH_NAVIGATION,
} from "./help-texts";

/**
 * This is the full-width plus, and it must be the same character as in the help texts, which are
 * split at it. An ordinary "+" is not replaced.
 */
const ATTACH_GLYPH = "＋";

/**
 * The Record type makes a new connection state a compile error until it has a label here.
 */
const CONNECTION_LABELS: Record<ConnectionState, string> = {
  connected: "онлайн",
  connecting: "подключение…",
  disconnected: "нет связи",
};

function hasDesktopUpdatesBridge(): boolean {
  return getDesktopUpdatesBridge() !== null;
}

function buildSection(heading: string, content: readonly Child[], id?: string): HTMLElement {
  const title = buildElement("h2", { class: "info-h card-title" }, [heading]);
  return buildElement("section", { class: "info-section card", id }, [title, ...content]);
}

/** The attach button shows a paper clip in place of its glyph, and so does the text about it. */
function withAttachIcon(text: string): Child[] {
  // A function, because a DOM node can stand in only one place: a shared span would move to the
  // last glyph of the text.
  const clip = () => buildElement("span", { class: "icon-only info-attach" }, [ATTACH_GLYPH]);
  // The clip goes in front of each part but the first. "(＋) внизу" splits into "(" and ") внизу"
  // and becomes false, "(", clip, ") внизу". A text without the glyph yields false and the whole
  // text, and false draws nothing.
  return text.split(ATTACH_GLYPH).flatMap((part, index) => [index > 0 && clip(), part]);
}

function buildList(items: readonly string[]): HTMLElement {
  return buildElement(
    "ul",
    { class: "info-list" },
    items.map((item) => buildElement("li", {}, withAttachIcon(item))),
  );
}

function buildFrameworkBadge(label: string): HTMLElement {
  const dot = buildElement("span", { class: "fw-dot", "aria-hidden": true });
  const badge = buildElement("span", { class: "fw-badge chip", "aria-label": label, title: label }, [dot, label]);
  return buildElement("div", { class: "fw-badge-host", "aria-hidden": true }, [badge]);
}

/** The desktop updates controller serves the button. */
function buildDesktopSection(): HTMLElement {
  // No click listener is attached here; the data-action value is what ties the button to its
  // handler and must stay in step with it.
  const attributes = { class: "btn btn-secondary", type: "button", "data-action": "desktop-update-check" };
  const section = buildSection("Desktop", [
    buildBlock("info-actions", buildElement("button", attributes, ["Проверить обновления"])),
  ]);
  section.classList.add("desktop-update-section");
  return section;
}

function buildHotkeys(): HTMLElement {
  const rows = HELP_HOTKEYS.map(({ key, label }) =>
    buildBlock(
      "help-row",
      buildElement("span", { class: "hk-kbd help-kbd", "aria-hidden": true }, [key]),
      buildElement("span", { class: "help-label" }, [label]),
    ),
  );
  const title = buildElement("h2", { class: "info-h help-hotkeys-title card-title" }, ["Горячие клавиши"]);
  return buildBlock("card", title, buildBlock("help-grid", ...rows));
}

export function createHelpPage(): PageHandle {
  // Read once, so the instructions, the navigation section and the hotkeys all go by the same
  // answer.
  const isTouch = isMobileLikeUi();
  const meta = buildBlock("info-meta");
  const changelog = buildBlock("changelog");
  // Remembers the version for which the release notes were last drawn.
  const versionChanged = createChangeDetector();
  // Conditional sections give false when they do not apply and are then left out. Touch devices
  // get the navigation section, others the hotkeys.
  const root = buildPage({ classes: "info-page", title: "Info" }, [
    buildBlock("info-meta-row", meta, buildFrameworkBadge("TypeScript")),
    buildSection("Мини‑инструкция", [
      buildList(isTouch ? TOUCH_INSTRUCTIONS : KEYBOARD_INSTRUCTIONS),
      buildBlock("info-sub", ID_EXAMPLE),
    ]),
    isTouch && buildSection("Навигация", [buildList(TOUCH_NAVIGATION)]),
    buildSection(
      "Установка на телефон",
      [buildList(INSTALLATION), buildBlock("info-sub", AFTER_INSTALLATION)],
      "install",
    ),
    hasDesktopUpdatesBridge() && buildDesktopSection(),
    !isTouch && buildHotkeys(),
    buildSection("История изменений", [changelog]),
  ]);
  // The page has no controls, so the keyboard needs a stop of its own to scroll it.
  root.tabIndex = 0;

  function update({ clientVersion, serverVersion, conn }: AppState): void {
    // Splits an id such as "1.2.3-0123456789ab" into the version and the build. An id like "dev"
    // has no build part and is itself the version.
    const { version, build } = parseBuildId(clientVersion);
    const shown = version || NO_LABEL;
    // Changes of the connection also end up here, so the list is rebuilt only for a new version.
    // The version is passed on because it decides which release is marked.
    if (versionChanged(shown)) changelog.replaceChildren(...renderChangelog(shown));
    // Missing parts drop out together with their separator: without a build and a server version
    // the line reads "Версия: vdev · нет связи".
    setText(
      meta,
      joinDetails(
        `Версия: v${shown}`,
        build && `build ${build}`,
        serverVersion && `srv ${serverVersion}`,
        CONNECTION_LABELS[conn],
      ),
    );
  }

  // Entering the page moves no focus; the method is there because a page handle has to offer one.
  return { root, update, focus: () => {} };
}
