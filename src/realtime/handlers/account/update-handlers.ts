import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { isReturning } from "../../../core/model/state/account/online";
import { withLateDialog } from "../../../core/model/state/dialogs";
import { isMobileLikeUi } from "../../../core/platform/device/device-traits";
import { ensureWorkerRegistration } from "../../../core/platform/service-worker/registration";
import { dispatchPwaEvent } from "../../../core/platform/service-worker/window-events";
import { isAndroidShell } from "../../../core/platform/shells/native-shell";
import { parseBuildId } from "../../../core/platform/updates/build-id";
import { isServiceWorkerUsable, WORKER_NOT_REGISTERED } from "../../../core/platform/updates/service-worker-support";
import { asText } from "../../../core/readers";
import type { FrameContext, FrameHandlers } from "../frame-handlers";
import { withSignInRefused } from "./auth-handlers";

export const updateHandlers = { update_required: handleUpdateRequired } satisfies FrameHandlers;

function handleUpdateRequired(frame: GatewayMessage, context: FrameContext): void {
  const latest = asText(frame.latest);
  if (!latest) return;
  // No shell has a usable service worker, so the Android app always gets the dialog.
  if (isServiceWorkerUsable()) {
    updateThroughWorker(latest, context);
    return;
  }
  const { updateDismissedLatest } = context.state;
  const notice = isAndroidShell()
    ? androidNotice(frame, latest)
    : reloadNotice(latest, latest === updateDismissedLatest);
  if (notice.updateLatest === updateDismissedLatest) {
    // The dialog was put off, but a client that is too old can't sign in without the update.
    const { status } = notice;
    context.patch((state) => (isReturning(state) ? { ...state, status } : withSignInRefused(state, status)));
    return;
  }
  context.patch((state) => withLateDialog({ ...state, ...notice }, { kind: "update" }));
}

function androidNotice(frame: GatewayMessage, latest: string) {
  const versionName = asText(frame.latest_android_version_name);
  const version = versionName || parseBuildId(latest).version || latest;
  return {
    updateLatest: versionName || latest,
    status: `Доступно обновление Android-приложения до v${version}. Нужно обновиться.`,
  };
}

function reloadNotice(latest: string, isDismissed: boolean) {
  // The sign-in page, which alone speaks of a dismissed update, does not know the key.
  const hint = isMobileLikeUi() || isDismissed ? "" : " (Ctrl+U — применить)";
  return { updateLatest: latest, status: `Доступно обновление до v${latest}${hint}` };
}

function updateThroughWorker(latest: string, { state, patch }: FrameContext): void {
  if (state.updateLatest !== latest) {
    patch({ updateLatest: latest, status: "Доступно обновление веб-клиента (применится автоматически)" });
  }
  dispatchPwaEvent("tolvira:pwa-build", { buildId: latest });

  void ensureWorkerRegistration().then(
    // A failed check is made up for by the worker's regular polling.
    (registration) => registration.update().catch(() => undefined),
    () => patch((current) => withLateDialog({ ...current, status: WORKER_NOT_REGISTERED }, { kind: "update" })),
  );
}
