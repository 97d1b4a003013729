import type { ChangelogKind } from "../../chat/text/board-markup";

/** One release. It has at least one list, and each text is one plain line. */
export interface ChangelogEntry extends Partial<Record<ChangelogKind, readonly string[]>> {
  version: string;
  date: string;
}

/** Newest first. */
export const CHANGELOG_ENTRIES: readonly ChangelogEntry[] = [
  {
    version: "0.1.799",
    date: "2026-05-13",
    added: [
      "Личные чаты, группы и каналы: ответы, пересылка, реакции, закреплённые и отложенные сообщения.",
      "Файлы и фото с предпросмотром, голосовые сообщения, видеосообщения и звонки.",
      "Поиск по чатам, истории и людям, архив, светлая и тёмная темы.",
      "Установка на телефон и компьютер; сообщение, не ушедшее из-за обрыва связи, отправится после подключения.",
    ],
  },
];
