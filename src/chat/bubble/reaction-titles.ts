/** What a press on the emoji would do, given the user's own reaction. */
export function reactionTitle(emoji: string, mine: string | null): string {
  if (emoji === mine) return `Убрать реакцию ${emoji}`;
  return `${mine ? "Заменить реакцию на" : "Поставить реакцию"} ${emoji}`;
}

export function reactionPickerTitle(mine: string | null): string {
  return mine ? "Изменить реакцию" : "Добавить реакцию";
}
