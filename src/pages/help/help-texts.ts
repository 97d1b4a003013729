/**
 * Holds the fixed texts of the help page. The instructions are one set of sentences whose
 * differing phrases come from WORDING, for touch or for keyboard; the other texts are plain
 * constants. The hotkey list only describes keys and binds none, so a changed shortcut has to be
 * changed here as well.
 */
export const HELP_HOTKEYS = [
  { key: "F1", label: "info" },
  { key: "F2", label: "профиль" },
  { key: "F3", label: "поиск" },
  { key: "Ctrl+U", label: "обновление" },
  { key: "F5", label: "создать группу" },
  { key: "F6", label: "создать канал" },
  { key: "F7", label: "файлы" },
  { key: "Enter", label: "отправить сообщение" },
  { key: "Shift+Enter", label: "новая строка" },
  { key: "Esc", label: "назад/закрыть" },
];

/**
 * Both variants need the same four keys, since getInstructions fills the same sentences from
 * either.
 */
const WORDING = {
  touch: {
    signIn: "откройте «Меню» → «Войти»",
    create: "«Меню» → «Создать группу/канал» → заполните форму → «Создать»",
    openMenu: "долгий тап",
    send: "кнопка отправки справа внизу",
  },
  keyboard: {
    signIn: "нажмите «Войти» в шапке",
    create: "F5/F6 → заполните форму → Enter",
    openMenu: "ПКМ",
    send: "Enter — отправить, Shift+Enter — новая строка",
  },
};

/**
 * For "touch" the sending line becomes "Отправка: кнопка отправки справа внизу."; for "keyboard"
 * the same line names Enter and Shift+Enter. The phrases carry no final full stop, because the
 * sentences add it.
 */
export function getInstructions(input: keyof typeof WORDING): string[] {
  const { signIn, create, openMenu, send } = WORDING[input];
  // The ＋ in the last sentence is a marker that the help page swaps for a paper clip, so it must
  // not be retyped as an ordinary plus.
  return [
    `Вход: ${signIn} → введите ID и пароль. Пароль не сохраняем, ID запоминаем.`,
    `Создать группу/канал: ${create}.`,
    `Добавить участников: откройте группу/канал → меню (${openMenu}) → «Добавить участников» → вставьте список ID/@handle через пробел/запятую.`,
    `Отправка: ${send}.`,
    "Файлы/фото: кнопка скрепки (＋) внизу.",
  ];
}

export const ID_EXAMPLE = "Пример: 123456789 → автоматически станет 123-456-789; @name — поиск по логину.";

export const TOUCH_NAVIGATION = [
  "Вкладки снизу: «Контакты», «Группы», «Каналы».",
  "Свайп влево/вправо по списку — переключение вкладок (как в Velmora).",
  "«Меню» — поиск, профиль, файлы, создание, справка.",
  "Долгий тап по контакту/сообщению — меню действий.",
];

export const INSTALLATION = [
  "Android/Chrome: при первом заходе появится «Установить» (или меню браузера → «Установить приложение»).",
  "iPhone/iPad (Safari): Поделиться → «На экран Домой» (Add to Home Screen).",
];

export const AFTER_INSTALLATION =
  "После установки интерфейс работает полноэкранно (учитываем вырез/чёлку и safe‑area).";
