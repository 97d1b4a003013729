/**
 * The words of a status that refuses, fails or asks for something: "Не удалось…", "Только владелец…", "Введите…".
 * A name may contain them by chance. That status then merely takes the room that it needs.
 */
const NEEDS_READING =
  /(?:^|[^\p{L}])(?:не|только|лимит|максимум|нуж[ен]|ошибк|слишком|пуст)|отклон|запре[тщ]|блокир|занят|(?:ите|йте|ьте)(?:[^\p{L}]|$)/iu;

/** Whether the status only tells how things go, so that a narrow header may cut it short. */
export function isRoutineStatus(status: string): boolean {
  return !NEEDS_READING.test(status);
}
