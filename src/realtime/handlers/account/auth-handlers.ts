import type { AppState } from "../../../core/model/app-state";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { isReturning } from "../../../core/model/state/account/online";
import { isSignInScreen, isUnfinished, withAuthModal, withoutDialog } from "../../../core/model/state/dialogs";
import { getPushPermission } from "../../../core/platform/device/push-support";
import { getClientMeta } from "../../../core/platform/identity/client-meta";
import { loadRememberedUserId, saveRememberedUserId } from "../../../core/platform/identity/remembered-user";
import { blockSessionResume, clearSessionResumeBlock } from "../../../core/platform/identity/resume-block";
import { dropSessionToken, getSessionToken, setSessionToken } from "../../../core/platform/identity/session-token";
import { asText } from "../../../core/readers";
import { forgetUnansweredAvatarRequests } from "../../../persistence/avatars/avatar-requests";
import { clearServiceWorkerOutbox } from "../../../persistence/outbox/worker-copy";
import { joinReadMarks, loadLastReadForUser } from "../../../persistence/stores/last-read";
import { CONNECTION_TEXTS, withConnectionNews } from "../../connection/connection-state";
import { DEAD_SESSION_REASONS, withSessionEnded, withSignInForm } from "../../sign-in/signed-out-state";
import type { FrameContext, FrameHandlers } from "../frame-handlers";

const RATE_LIMITED = "Слишком много попыток. Попробуйте позже.";

const AUTH_FAIL_TEXTS = new Map([
  ["no_such_user", "Пользователь не найден"],
  ["bad_id_format", "Неверный формат ID/@логина"],
  ["bad_password", "Неверный пароль"],
  ["rate_limited", RATE_LIMITED],
]);

const REGISTER_FAIL_TEXTS = new Map([
  ["empty_password", "Введите пароль для регистрации"],
  ["password_too_short", "Пароль слишком короткий"],
  ["password_too_long", "Пароль слишком длинный"],
  ["rate_limited", RATE_LIMITED],
]);

export const authHandlers = {
  welcome(frame, { patch }) {
    patch((state) => {
      const pwaPushPublicKey = asText(frame.pwa_push_public_key) || state.pwaPushPublicKey;
      return {
        // The greeting of the socket that follows a logout may come after the user has opened the sign-in dialog.
        ...(state.modal?.kind === "auth" ? state : withConnectionNews(state, CONNECTION_TEXTS.connected)),
        serverVersion: asText(frame.server_version) || state.serverVersion,
        pwaPushPermission: getPushPermission(),
        pwaPushPublicKey,
        // Pushes don't reach a subscription that was made with the server's former key.
        pwaPushSubscribed: state.pwaPushSubscribed && pwaPushPublicKey === state.pwaPushPublicKey,
      };
    });
  },

  auth_ok(frame, context) {
    const selfId = asText(frame.id) || context.state.selfId;
    signIn(frame, context, { selfId, status: "Вы снова в Толвире." });
  },

  register_ok(frame, context) {
    signIn(frame, context, { selfId: asText(frame.id) || null, status: "Аккаунт создан. Добро пожаловать." });
  },

  auth_fail(frame, context) {
    const reason = asText(frame.reason);
    if (DEAD_SESSION_REASONS.has(reason)) {
      dropDeadSession(context);
      return;
    }
    const status = AUTH_FAIL_TEXTS.get(reason) ?? "Не удалось выполнить вход";
    context.patch((state) => withSignInRefused(state, status));
  },

  register_fail(frame, { patch }) {
    const status = REGISTER_FAIL_TEXTS.get(asText(frame.reason)) ?? "Регистрация не удалась";
    // A window in which somebody is signed in hears of the attempt in another one.
    patch((state) => (state.authed || isReturning(state) ? state : withAuthModal(state, { status, message: status })));
  },

  session_replaced(_, { patch, onSessionLost }) {
    blockSessionResume();
    patch((state) => ({
      ...withSessionEnded(state, loadRememberedUserId()),
      authed: false,
      status: "Эта сессия уже активна в другом окне. Чтобы продолжить здесь, войдите ещё раз.",
    }));
    // The socket stays open, but it brings no more news, and the server refuses the requests on their way without
    // naming them. So every feature does what it does after a lost connection.
    onSessionLost();
  },
} satisfies FrameHandlers;

/** The form says why the server has refused the sign-in. */
export function withSignInRefused(state: AppState, status: string): AppState {
  // A window in which somebody is signed in hears of the attempt in another one.
  if (state.authed) return state;
  const next = withSignInForm(state);
  // Without a dialog, the sign-in page shows by itself.
  const isPageShown = !next.modal || next.modal.kind === "auth";
  return isPageShown ? withAuthModal(next, { status, message: status }) : { ...next, status };
}

function signIn(frame: GatewayMessage, context: FrameContext, account: Pick<AppState, "selfId" | "status">): void {
  const { selfId } = account;
  const formerId = context.state.selfId;
  // If the former user's chats and outbox stayed in the state, they would be saved and sent under the new user's id.
  if (formerId && formerId !== selfId) context.resetAccount();

  const session = asText(frame.session);
  if (selfId) saveRememberedUserId(selfId);
  setSessionToken(session || getSessionToken());
  clearSessionResumeBlock();
  forgetUnansweredAvatarRequests();

  context.patch((state) => ({
    // Every reconnect ends here, so it must not close a running call or a half-filled dialog.
    ...(isSignInScreen(state.modal) ? withoutDialog(state) : state),
    ...account,
    authed: true,
    // A full device may have refused what was read since the last sign-in.
    lastRead: joinReadMarks(state.lastRead, loadLastReadForUser(selfId ?? "")),
    authRememberedId: selfId ?? state.authRememberedId,
    authMode: getSessionToken() ? "auto" : "login",
  }));

  if (context.state.netLeader) introduceClient(context);
}

function introduceClient({ state, send }: FrameContext): void {
  send({ type: "client_info", client: "web", version: state.clientVersion, ...getClientMeta() });
  send({ type: "group_list" });
  send({ type: "board_list" });
  send({ type: "profile_get" });
}

function dropDeadSession({ state: { selfId }, patch }: FrameContext): void {
  if (selfId) void clearServiceWorkerOutbox(selfId);
  dropSessionToken();
  patch((state) => {
    const ended = withSessionEnded(state, loadRememberedUserId());
    return {
      // Whoever comes back finds their work.
      ...(isUnfinished(state.modal) ? ended : withoutDialog(ended)),
      status: "Сохранённая сессия больше не действует. Войдите снова, чтобы продолжить.",
    };
  });
}
