import { buildElement } from "../../../core/dom/build-element";
import { setAttribute, setText } from "../../../core/dom/reconcile";
import type { AppState } from "../../../core/model/app-state";
import type { CallModalState } from "../../../core/model/dialogs/modal-state";
import { buildMeetUrl } from "../meet-url";
import { type CallQuality, callQualityDetailOf, callQualityLabelOf, defaultCallQuality } from "../meeting/call-quality";
import type { Meeting } from "../meeting/meeting-api";
import { createMeetingEmbed, preloadMeetingApi } from "../meeting/meeting-embed";
import { watchCallQuality } from "../meeting/quality-watch";
import { createCallControls, createLinkButtons } from "./call-controls";
import { createPeerView } from "./peer-view";

interface CallModalCallbacks {
  /** The user ends or cancels the call, or the meeting says that it is over. */
  onHangup: () => void;
  onAccept: (callId: string) => void;
  onDecline: (callId: string) => void;
  onOpenExternal: (url: string) => void;
}

/** The caller waits inside the meeting; whoever is called enters it by answering. */
function belongsInMeeting({ phase, incoming }: CallModalState): boolean {
  return phase === "active" || (phase === "ringing" && !incoming);
}

function drawQuality(badge: HTMLElement, quality: CallQuality): void {
  setText(badge, callQualityLabelOf(quality));
  badge.title = callQualityDetailOf(quality);
  badge.className = `call-quality call-quality-${quality.level}`;
}

/** The window of one call. It writes no state and sends nothing: it reports through its callbacks. */
export function createCallModal({ onOpenExternal, ...callbacks }: CallModalCallbacks) {
  const peer = createPeerView();
  const embed = createMeetingEmbed({ hero: peer.hero, onJoin });
  const controls = createCallControls({ ...callbacks, run: embed.run });
  const links = createLinkButtons(onOpenExternal);
  const badge = buildElement("div", { "aria-live": "polite" });
  const warning = buildElement("div", { class: "call-warning", role: "alert" });
  const topbar = buildElement("div", { class: "call-topbar" }, [peer.heading, badge, links.root]);
  const root = buildElement("div", { class: "modal modal-call", role: "dialog", tabindex: -1 }, [
    buildElement("div", { class: "call-stage" }, [topbar, embed.surface, warning, controls.root]),
  ]);
  let latest: CallModalState | null = null;

  function onJoin(meeting: Meeting): () => void {
    const detachControls = controls.attach(meeting);
    const stopWatching = watchCallQuality(meeting, (quality) => drawQuality(badge, quality));
    return () => {
      detachControls();
      stopWatching();
      drawQuality(badge, defaultCallQuality);
    };
  }

  function syncMeeting(call: CallModalState, url: string | null): void {
    if (url && belongsInMeeting(call) && root.isConnected) void embed.embedMeeting({ ...call, url });
    else embed.showHero();
  }

  function update(state: AppState, call: CallModalState): void {
    const url = buildMeetUrl(call.roomName, call.mode);
    latest = call;
    setAttribute(root, "aria-label", call.title);
    peer.update(state, call);
    links.setUrl(url);
    controls.syncCallControls(call);
    // The window covers the status line, where a refused microphone would be reported unseen.
    setText(warning, state.toast?.kind === "warn" ? state.toast.message : "");
    if (url) preloadMeetingApi();
    syncMeeting(call, url);
    // The first update comes just before the window is put on the page.
    if (!root.isConnected) queueMicrotask(() => call === latest && syncMeeting(call, url));
  }

  function destroy(): void {
    latest = null;
    peer.stopClock();
    embed.showHero();
    root.replaceChildren();
  }

  drawQuality(badge, defaultCallQuality);
  return { root, update, destroy };
}
