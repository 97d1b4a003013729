/*
 * Supplies the wording of the sign-in page and decides which status messages deserve a notice.
 * Texts are looked up by variant, which is the mode except that signing in with a remembered
 * account has a variant of its own. The lookups return the same object for the same variant, and
 * the page relies on that to reuse what it has built. The notice is worked out separately, from an
 * error message, the general status, the connection and the mode.
 */
import type { AuthMode, ConnectionState } from "../../core/model/app-state";

export interface AuthPageCopy {
  eyebrow: string;
  title: string;
  subtitle: string;
  heroTitle: string;
  heroCopy: string;
  primaryLabel: string;
  helper: string;
}

/** "quick" is the sign-in of an account that this device remembers. */
type AuthVariant = AuthMode | "quick";

/**
 * The Record type makes the compiler demand a full set of texts for a new mode. The objects are
 * shared between calls, so they must not be modified by a reader.
 */
const COPY: Record<AuthVariant, AuthPageCopy> = {
  auto: {
    eyebrow: "Сохранённая сессия",
    title: "Возвращаем вас в Толвиру",
    subtitle: "Проверяем сессию и готовим чаты без лишних действий.",
    heroTitle: "Вход должен ощущаться как продолжение, а не как препятствие.",
    heroCopy:
      "Если сохранённая сессия действует, приложение откроется само. Если нет — рядом есть ручной вход и смена аккаунта.",
    primaryLabel: "Войти вручную",
    helper: "Можно не ждать автовход и сразу подтвердить доступ вручную.",
  },
  register: {
    eyebrow: "Первый вход",
    title: "Создайте аккаунт за один шаг",
    subtitle: "Придумайте пароль, а ID мы создадим автоматически после регистрации.",
    heroTitle: "Новый аккаунт без перегруженной анкеты.",
    heroCopy:
      "На старте нужен только пароль. ID появится после регистрации — сохраните его для входа на других устройствах.",
    primaryLabel: "Зарегистрироваться",
    helper: "После регистрации сразу откроются чаты и профиль.",
  },
  quick: {
    eyebrow: "Сохранённый аккаунт",
    title: "Продолжить вход",
    subtitle: "ID уже сохранён на этом устройстве. Введите пароль, чтобы продолжить.",
    heroTitle: "Быстрый вход для знакомого устройства.",
    heroCopy: "Мы оставили главный путь коротким: сохранённый ID, пароль и один понятный следующий шаг.",
    primaryLabel: "Войти",
    helper: "Нужен другой профиль? Переключитесь на другой аккаунт.",
  },
  login: {
    eyebrow: "Вход по ID",
    title: "Войдите в аккаунт",
    subtitle: "Введите ID или @логин и пароль, чтобы открыть свои чаты.",
    heroTitle: "Понятный вход без технических экранов.",
    heroCopy: "Если аккаунт уже есть, используйте ID или @логин. Если нет — переключитесь на регистрацию рядом.",
    primaryLabel: "Войти",
    helper: "ID можно вводить в формате 123-456-789 или как @логин.",
  },
};

const MODE_LABELS: Record<AuthVariant, string> = {
  auto: "Автовход",
  register: "Новый аккаунт",
  quick: "Быстрый вход",
  login: "Вход",
};

const CONNECTION_LABELS: Record<ConnectionState, string> = {
  connected: "Сервер готов",
  connecting: "Подключаемся",
  disconnected: "Нет связи",
};

/**
 * Matched as whole strings, final full stop included, so a changed wording elsewhere would start
 * to appear as a notice. The empty string covers the case of no status at all.
 */
const ROUTINE_STATUSES = ["", "Связь с сервером установлена", "Вы снова в Толвире.", "Вход выполнен"];

/**
 * The quick flag matters only for signing in: register with quick set to true is still "register".
 */
function variantOf(mode: AuthMode, quick: boolean): AuthVariant {
  return mode === "login" && quick ? "quick" : mode;
}

export function getAuthPageCopy(mode: AuthMode, quick: boolean): AuthPageCopy {
  return COPY[variantOf(mode, quick)];
}

export function getAuthModeLabel(mode: AuthMode, quick: boolean): string {
  return MODE_LABELS[variantOf(mode, quick)];
}

export function getAuthConnLabel(conn: ConnectionState): string {
  return CONNECTION_LABELS[conn];
}

/** A status that the page's pills already convey. */
function isRoutineAuthStatus(status: string, connected: boolean, mode: AuthMode): boolean {
  // The caller is expected to have trimmed the status, because a stray blank would defeat both the
  // exact match and the prefixes.
  if (ROUTINE_STATUSES.includes(status)) return true;
  // Hidden only while the connection really holds. After a loss the same text contradicts the
  // pill, so it is shown.
  if (connected && status.startsWith("Соединение установлено")) return true;
  // Matches the beginning only, so "Подключаемся к серверу" counts too. In the automatic mode such
  // a status is kept, since waiting for the connection is what that page is about.
  return mode !== "auto" && /^Подключ(ение|аем)/.test(status);
}

/**
 * A message comes before any status and is not filtered. With no message, "Подключение" gives an
 * empty notice in the login mode and is shown as it stands in the automatic mode.
 */
export function getAuthNotice(message: string, status: string, connected: boolean, mode: AuthMode): string {
  return message || (isRoutineAuthStatus(status, connected, mode) ? "" : status);
}
