/*
 * Builds the phone sidebar's menu: folding tips, then sections of rows that lead to pages and
 * actions. The rows are described in a table, where an entry names the NavPlaces fields that
 * decide whether it is shown and highlighted. All elements are created once. On each pass the
 * returned function reads the nav places from the state, picks the rows to show and sets them
 * under their headings in the same menu element.
 */
import { buildElement, classNames } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { setChildren } from "../../../core/dom/reconcile";
import { getNavPlaces, type NavPlaces } from "../../frame/header-nav-model";
import type { SidebarState } from "../model/sidebar-state";
import type { SidebarCallbacks } from "./surface";

const TIPS = [
  "ПКМ/долгий тап по контакту — меню действий.",
  "«Контакты» — люди и личные переписки, «Группы» — приглашённые пространства, «Каналы» — новости.",
];

interface MenuEntry {
  className: string;
  /**
   * buildEntryRow unpacks these by position, so their order matters; the title is the button's
   * tooltip.
   */
  texts: [glyph: string, label: string, sub: string, title: string];
  /**
   * Takes the actions as an argument, so the table can stand at module level, before any actions
   * exist.
   */
  run: (actions: SidebarCallbacks) => void;
  /**
   * Without it the row is never highlighted, as with logging in and out, which lead to no page of
   * the menu.
   */
  selectedIf?: keyof NavPlaces;
  /**
   * Without it the row is shown in every state.
   */
  shownIf?: keyof NavPlaces;
}

/**
 * The keys are the headings on screen, and they appear in the order written here.
 */
const SECTIONS: Record<string, MenuEntry[]> = {
  Навигация: [
    {
      className: "row-settings",
      texts: ["☺", "Профиль", "Имя, @handle, аватар", "Настройки профиля и интерфейса"],
      run: (actions) => actions.onSetPage("profile"),
      selectedIf: "profileAreaOpen",
    },
    {
      className: "row-search",
      texts: ["🔍", "Поиск", "Глобальный поиск", "Глобальный поиск"],
      run: (actions) => actions.onSetPage("search"),
      selectedIf: "isSearchPage",
    },
    {
      className: "row-files",
      texts: ["▦", "Файлы", "История и загрузки", "Передача файлов и история"],
      run: (actions) => actions.onSetPage("files"),
      selectedIf: "isFilesPage",
    },
  ],
  Аккаунт: [
    {
      className: "row-login",
      texts: ["→", "Войти", "Вход или регистрация", "Войти или зарегистрироваться"],
      run: (actions) => actions.onAuthOpen(),
      shownIf: "canLogin",
    },
    {
      className: "row-logout",
      texts: ["⏻", "Выход", "Завершить сессию", "Выйти из аккаунта"],
      run: (actions) => actions.onAuthLogout(),
      shownIf: "canLogout",
    },
  ],
  Создание: [
    {
      className: "row-new-group",
      texts: ["+", "Создать группу", "Группа с приглашёнными участниками", "Создать новую группу"],
      run: (actions) => actions.onOpenGroupCreate(),
      selectedIf: "isGroupCreatePage",
    },
    {
      className: "row-new-board",
      texts: ["+", "Создать канал", "Канал новостей и информации", "Создать новый канал"],
      run: (actions) => actions.onOpenBoardCreate(),
      selectedIf: "isBoardCreatePage",
    },
  ],
  Справка: [
    {
      className: "row-help",
      texts: ["?", "Info", "Версии и изменения", "Справка и журнал обновлений"],
      run: (actions) => actions.onSetPage("help"),
      selectedIf: "isHelpPage",
    },
  ],
};

function buildTips(): HTMLElement {
  const summary = { class: "sidebar-tips-summary icon", title: "Короткие подсказки", "aria-label": "Подсказки" };
  const tips = TIPS.map((tip) => buildElement("div", { class: "sidebar-tip" }, [tip]));
  // The details element keeps its open state in itself, so this element must be reused: a new one
  // would start closed.
  return buildElement("details", { class: "sidebar-tips" }, [
    buildElement("summary", summary, ["Подсказки"]),
    buildElement("div", { class: "sidebar-tips-body" }, tips),
  ]);
}

function buildEntryRow({ className, texts, run }: MenuEntry, actions: SidebarCallbacks): HTMLElement {
  const [glyph, label, sub, title] = texts;
  const row = buildButton(classNames("row", className), "", () => run(actions), { title });
  // The button is made with an empty label and gets its three text parts here. The glyph is hidden
  // from screen readers, which would otherwise read it out before the label.
  row.replaceChildren(
    buildElement("span", { class: "row-prefix icon-only", "aria-hidden": true }, [glyph]),
    buildElement("span", { class: "row-main" }, [
      buildElement("span", { class: "row-title row-label" }, [label]),
      buildElement("span", { class: "row-sub" }, [sub]),
    ]),
  );
  return row;
}

/** Built once, so the tips stay open while messages arrive. */
export function createMobileMenu(actions: SidebarCallbacks) {
  const menu = buildElement("div", { class: "sidebar-menu" });
  const tips = buildTips();
  const sections = Object.entries(SECTIONS).map(([name, entries]) => ({
    heading: buildElement("div", { class: "pane-section" }, [name]),
    entries: entries.map((entry) => ({ ...entry, row: buildEntryRow(entry, actions) })),
  }));

  return (state: SidebarState): HTMLElement => {
    const nav = getNavPlaces(state);
    const children = sections.flatMap(({ heading, entries }) => {
      // With canLogin true and canLogout false, the account section keeps the login row alone.
      const shown = entries.filter(({ shownIf }) => !shownIf || nav[shownIf]);
      // Only the rows on show are updated. A hidden one gets its highlight set in the pass that
      // shows it again.
      for (const { row, selectedIf } of shown) row.classList.toggle("row-sel", Boolean(selectedIf && nav[selectedIf]));
      // A section with no rows loses its heading too, as the account section does when neither
      // logging in nor logging out is possible.
      return shown.length > 0 ? [heading, ...shown.map(({ row }) => row)] : [];
    });
    setChildren(menu, [tips, ...children]);
    return menu;
  };
}
