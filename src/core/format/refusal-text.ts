/** What the server's codes mean to the user, wherever a request has no text of its own for them. */
const TEXTS = new Map([
  ["already_friends", "вы уже в контактах друг у друга"],
  ["already_member", "вы уже участник"],
  ["blocked_by_recipient", "получатель заблокировал вас"],
  ["blocked_by_sender", "вы заблокировали получателя"],
  ["forbidden", "нет доступа"],
  ["forbidden_or_not_found", "нет доступа"],
  ["no_members", "не найдено подходящих пользователей"],
  ["no_request", "запрос уже закрыт"],
  ["no_such_user", "пользователь не найден"],
  ["not_authorized", "нет доступа"],
  ["not_found", "не найдено"],
  ["server_error", "ошибка сервера"],
  ["too_large", "слишком большой файл"],
]);

/** A code, which may name a user: "blocked (100-000-001)". */
const CODE = /^(\w+)( \(\S+\))?$/;

/** A reason that is no code is a sentence already. */
export function refusalText(reason: string, unknown = "неизвестная причина"): string {
  const code = CODE.exec(reason)?.[1];
  return code ? (TEXTS.get(code) ?? unknown) : reason || "ошибка";
}
