/*
 * Builds the elements that show a call's peer, one small heading and one large hero, and keeps
 * both in step with the app state. The caller passes state to `update`, which redraws names and
 * avatar, stores the base label and starts or stops a one-second clock. Both the clock's ticks and
 * `update` draw the lower lines from the shared `baseLabel` and `clock`. The timer runs until
 * `update` sees a phase other than active or the caller uses `stopClock`, so a view dropped during
 * an active call needs that call.
 */
import { paintAvatar } from "../../../chat/avatar";
import { buildElement } from "../../../core/dom/build-element";
import { setAttribute, setText } from "../../../core/dom/reconcile";
import type { AppState } from "../../../core/model/app-state";
import type { ChatTarget } from "../../../core/model/chat-target";
import type { CallModalState } from "../../../core/model/dialogs/modal-state";
import { createChangeDetector } from "../../../core/same-inputs";
import { getStoredAvatar } from "../../../persistence/avatars/avatar-store";
import { CALL_MODE_LABELS } from "../call-texts";
import { callPeer, callPhaseLabel, formatCallDuration, formatCallPeerTitle } from "./call-captions";

const CLOCK_TICK_MS = 1000;

/** Who is called, the phase and the duration: small in the top bar, and large while there is no meeting to show. */
export function createPeerView() {
  const title = buildElement("div", { class: "call-peer-title ellipsis" });
  const sub = buildElement("div", { class: "call-peer-sub ellipsis" });
  const avatar = buildElement("div", { class: "call-avatar avatar", "aria-hidden": true });
  const heroTitle = buildElement("div", { class: "call-hero-title" });
  const heroSub = buildElement("div", { class: "call-hero-sub" });
  const avatarChanged = createChangeDetector();
  let baseLabel = "";
  let clock: { startedAt: number; timer: ReturnType<typeof setInterval> } | null = null;

  function drawSubLines(): void {
    // The duration is taken from the start time on each draw, so a late tick can't add up to an
    // error: started at 5000 and drawn at 70000, it formats 65000 ms.
    const text = clock ? `${baseLabel} · ${formatCallDuration(Date.now() - clock.startedAt)}` : baseLabel;
    for (const line of [sub, heroSub]) setText(line, text);
  }

  function stopClock(): void {
    // Clearing an undefined timer does nothing, so this may run with no clock.
    clearInterval(clock?.timer);
    clock = null;
  }

  function drawAvatar({ kind, id }: ChatTarget): void {
    const image = id ? getStoredAvatar(kind, id) : null;
    // The image is compared too, so an avatar stored later for the same peer still repaints.
    if (!avatarChanged(kind, id, image)) return;
    paintAvatar(avatar, kind, id);
    avatar.classList.toggle("call-avatar-img", image !== null);
  }

  function update(state: AppState, call: CallModalState): void {
    const peer = callPeer(state, call);
    const name = formatCallPeerTitle(state, peer);
    for (const line of [title, heroTitle]) setText(line, name);
    drawAvatar(peer);

    baseLabel = `${CALL_MODE_LABELS[call.mode]} · ${callPhaseLabel(call)}`;
    setAttribute(sub, "data-base-label", baseLabel);
    // This comes before the drawing, so an ended phase loses its duration at once. While active,
    // `??=` keeps the first start and a single timer across repeated updates.
    if (call.phase !== "active") stopClock();
    else clock ??= { startedAt: call.phaseAt, timer: setInterval(drawSubLines, CLOCK_TICK_MS) };
    drawSubLines();
  }

  return {
    heading: buildElement("div", { class: "call-peer" }, [title, sub]),
    hero: buildElement("div", { class: "call-hero" }, [avatar, heroTitle, heroSub]),
    update,
    stopClock,
  };
}
