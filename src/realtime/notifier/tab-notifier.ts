/*
 * Decides for each event whether this tab shows a toast, plays a sound or raises a system
 * notification. Every tab reports its visibility and focus over the bus, on changes and every 4
 * seconds, and keeps the latest report of each peer. A focused tab may alert by itself; with no
 * live focused tab, the elected leader sounds and notifies. An alert that is granted is marked and
 * broadcast, so that the other tabs refuse the same key for a while.
 */
import type { NotifierSnapshot, TabNotifier } from "../../core/model/tab-notifier";
import { isPageHidden } from "../../core/platform/tab-probes";
import { loadNotifiedMarks } from "./notified-marks";
import { createNotifierElection } from "./notifier-election";
import { type NotifyBusMessage, openNotifyBus, type TabPresence } from "./notify-bus";

const PRESENCE_PERIOD_MS = 4000;
/**
 * Three presence periods, so a peer whose reports at 4 and 8 seconds are lost still counts until
 * the one at 12.
 */
const PEER_STALE_MS = 12_000;
const PEER_GONE_MS = 3 * PEER_STALE_MS;
const DEFAULT_WINDOW_MS = 120_000;

/** Joins the other tabs in deciding which of them alerts. `instanceId` must differ between all open pages. */
export function startTabNotifier(instanceId: string): TabNotifier {
  const peers = new Map<string, TabPresence>();
  const marks = loadNotifiedMarks();
  const broadcast = openNotifyBus(handleBusMessage);
  const election = createNotifierElection(instanceId, broadcast);

  function handleBusMessage({ type, payload }: NotifyBusMessage): void {
    if (type === "notified") marks.stamp(payload.key, payload.ts);
    else if (type === "leader") election.follow(payload);
    else if (type === "presence") peers.set(payload.instance_id, payload);
    else if (payload.visible) election.yieldIfHidden();
  }

  function broadcastPresence(): void {
    const payload = { instance_id: instanceId, visible: !isPageHidden(), focused: document.hasFocus(), ts: Date.now() };
    // The bus does not bring a tab its own messages, so it enters itself here; getSnapshot then
    // treats it like any peer.
    peers.set(instanceId, payload);
    broadcast({ type: "presence", payload });
  }

  function getSnapshot(): NotifierSnapshot {
    const now = Date.now();
    for (const [id, { ts }] of peers) if (now - ts > PEER_GONE_MS) peers.delete(id);
    const live = [...peers.values()].filter(({ ts }) => now - ts <= PEER_STALE_MS);
    return {
      anyVisible: live.some((peer) => peer.visible),
      anyFocused: live.some((peer) => peer.focused),
      leader: election.isLeader(),
    };
  }

  function leadsUnattended(): boolean {
    const { leader, anyFocused } = getSnapshot();
    return leader && !anyFocused;
  }

  // Saying yes uses the key up, so callers must put their own conditions first: a tab that may not
  // alert would otherwise silence the one that may.
  function shouldAndMark(kind: "toast" | "sound" | "system", eventKey: string, windowMs = DEFAULT_WINDOW_MS): boolean {
    const key = `${kind}:${eventKey.trim()}`;
    const ts = Date.now();
    if (!eventKey.trim() || ts - marks.stampOf(key) < windowMs) return false;
    marks.stamp(key, ts);
    broadcast({ type: "notified", payload: { key, ts } });
    return true;
  }

  document.addEventListener("visibilitychange", broadcastPresence);
  for (const name of ["focus", "blur", "pagehide"]) window.addEventListener(name, broadcastPresence);
  setInterval(broadcastPresence, PRESENCE_PERIOD_MS);
  broadcastPresence();
  election.start();

  return {
    getSnapshot,
    shouldShowToast: (key, windowMs) => !isPageHidden() && document.hasFocus() && shouldAndMark("toast", key, windowMs),
    shouldPlaySound: (key, windowMs) =>
      (document.hasFocus() || leadsUnattended()) && shouldAndMark("sound", key, windowMs),
    shouldShowSystemNotification: (key, windowMs) =>
      !document.hasFocus() && leadsUnattended() && shouldAndMark("system", key, windowMs),
  };
}
