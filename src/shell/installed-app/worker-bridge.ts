/** Registers the service worker, keeps it up to date and turns its notices into window events. One per page. */
import { resultWithin } from "../../core/async/time-limit";
import { errorSummaryText } from "../../core/format/error-text";
import { nearestWorker, postToWorker } from "../../core/platform/service-worker/controller";
import type { MessageToPage } from "../../core/platform/service-worker/protocol";
import {
  ACTIVATION_TIMEOUT_MS,
  ensureWorkerRegistration,
  findRegistration,
  waitServiceWorkerReady,
} from "../../core/platform/service-worker/registration";
import { dispatchPwaEvent } from "../../core/platform/service-worker/window-events";
import { isPageHidden } from "../../core/platform/tab-probes";
import {
  cleanupServiceWorkerWhenUnsupported,
  isServiceWorkerUsable,
} from "../../core/platform/updates/service-worker-support";
import { asRecord, asText, type UnknownRecord } from "../../core/readers";

const LATE_LOAD_MS = 3000;
const FIRST_CHECK_MS = 3000;
/**
 * Five minutes. Coming back to the page, focus and a regained connection cause checks in between.
 */
const CHECK_INTERVAL_MS = 300_000;

/**
 * Set once the page is connected, or by the first activation that finds a registration. Null means
 * not known yet.
 */
let knownRegistration: ServiceWorkerRegistration | null = null;
let lastBuildId = "";
/**
 * Never reset, so a page announces at most one waiting update, however often it checks.
 */
let updateAnnounced = false;

/** The polling asks again and again; only a changed answer is news. */
function emitBuildId(buildId: string): void {
  if (!buildId || buildId === lastBuildId) return;
  lastBuildId = buildId;
  dispatchPwaEvent("tolvira:pwa-build", { buildId });
}

/**
 * A map finds only the types listed here, while a plain object would also answer to inherited
 * names such as "constructor". The `satisfies` clause makes the compiler demand an entry for each
 * message type of the protocol.
 */
const relays = new Map<unknown, (message: UnknownRecord) => void>(
  Object.entries({
    BUILD_ID: ({ buildId }) => emitBuildId(asText(buildId)),
    PWA_SHARE: ({ payload }) => dispatchPwaEvent("tolvira:pwa-share", payload),
    PWA_STREAM_READY: (message) => dispatchPwaEvent("tolvira:pwa-stream-ready", message),
    PWA_STREAM_CLOSED: (message) => dispatchPwaEvent("tolvira:pwa-stream-closed", message),
    // A click message without a payload is passed on whole, so listeners get its fields either
    // way.
    PWA_NOTIFICATION_CLICK: (message) => dispatchPwaEvent("tolvira:pwa-notification-click", message.payload ?? message),
  } satisfies Record<MessageToPage["type"], (message: UnknownRecord) => void>),
);

function relayWorkerMessage({ data }: MessageEvent): void {
  const message = asRecord(data);
  // A message of an unknown type is ignored without an error.
  relays.get(message.type)?.(message);
}

function markPwaUpdateWaiting(registration: ServiceWorkerRegistration): void {
  // The very first worker waits for a moment too, but replaces nothing.
  if (!registration.waiting || !registration.active || updateAnnounced) return;
  updateAnnounced = true;
  dispatchPwaEvent("tolvira:pwa-update");
}

function reportServiceWorkerError(error: unknown): void {
  // An error that yields no text is still reported, under a fixed name.
  dispatchPwaEvent("tolvira:pwa-sw-error", { error: errorSummaryText(error) || "unknown_error" });
}

function postGetBuildId(registration?: ServiceWorkerRegistration): void {
  postToWorker(nearestWorker(registration), { type: "GET_BUILD_ID" });
}

function postShareReady(registration?: ServiceWorkerRegistration): void {
  postToWorker(nearestWorker(registration), { type: "PWA_SHARE_READY" });
}

/**
 * Done at the start, once a worker is active and after each change of controller, since a new
 * worker has not yet heard from this page.
 */
function greetWorker(registration?: ServiceWorkerRegistration): void {
  postGetBuildId(registration);
  postShareReady(registration);
}

async function checkForUpdate(registration: ServiceWorkerRegistration): Promise<void> {
  // Finds a worker that was already waiting. The second call, after the update, finds one that has
  // arrived since, and `updateAnnounced` keeps the two from announcing it twice.
  markPwaUpdateWaiting(registration);
  // A failed check, for instance without a connection, is left to the next round, and the build is
  // asked for all the same.
  await registration.update().catch(() => null);
  markPwaUpdateWaiting(registration);
  postGetBuildId(registration);
}

function startServiceWorkerUpdatePolling(registration: ServiceWorkerRegistration): void {
  const check = () => void checkForUpdate(registration);
  // The event fires on hiding as well as on showing, and only a visible page checks.
  document.addEventListener("visibilitychange", () => isPageHidden() || check());
  window.addEventListener("online", check);
  window.addEventListener("focus", check);
  // Neither the interval nor the listeners are ever removed, so this must run once per page.
  setInterval(check, CHECK_INTERVAL_MS);
  setTimeout(check, FIRST_CHECK_MS);
}

function watchInstallingWorker(registration: ServiceWorkerRegistration): void {
  // Kept in a constant, because `registration.installing` no longer refers to this worker once it
  // is installed.
  const worker = registration.installing;
  worker?.addEventListener("statechange", () => {
    // At this point the worker stands in `registration.waiting`, unless it could take over at
    // once. A failed installation ends in another state and is not announced.
    if (worker.state === "installed") markPwaUpdateWaiting(registration);
  });
}

async function connectToWorker(): Promise<void> {
  const registration = await ensureWorkerRegistration();
  knownRegistration = registration;
  startServiceWorkerUpdatePolling(registration);
  markPwaUpdateWaiting(registration);
  // Covers updates whose installation goes on after the check that found them has finished.
  registration.addEventListener("updatefound", () => watchInstallingWorker(registration));
  greetWorker(registration);
  await navigator.serviceWorker.ready;
  // On a first visit there may be no active worker for the earlier greeting. `ready` resolves only
  // when there is one, so the greeting is repeated.
  greetWorker(registration);
}

/** A slow picture can hold the load event back for long, so a parsed document is enough after a while. */
function whenDocumentIsReady(): Promise<unknown> {
  // "interactive" is enough: the document is parsed, though pictures may still be loading.
  const isParsed = () => document.readyState !== "loading";
  if (isParsed()) return Promise.resolve();
  return new Promise((resolve) => {
    window.addEventListener("load", resolve, { once: true });
    // If parsing is not over after three seconds, the load event decides alone. When both come,
    // the second `resolve` has no effect.
    setTimeout(() => isParsed() && resolve(null), LATE_LOAD_MS);
  });
}

/** Call it once the listeners of the window events exist: shared content is announced only once. */
export function registerServiceWorker(): void {
  if (!isServiceWorkerUsable()) {
    void cleanupServiceWorkerWhenUnsupported();
    return;
  }
  // Both listeners are in place before the worker is first greeted, so its answers are not missed.
  navigator.serviceWorker.addEventListener("message", relayWorkerMessage);
  // Wrapped in a function so that the event is not taken for a registration.
  navigator.serviceWorker.addEventListener("controllerchange", () => greetWorker());
  // One handler reports a failure of any step, from the registration to the wait for an active
  // worker.
  whenDocumentIsReady().then(connectToWorker).catch(reportServiceWorkerError);
}

async function resolveServiceWorkerRegistration(): Promise<ServiceWorkerRegistration | null> {
  // Looks for an existing registration first and waits for a worker only if there is none. A null
  // result is not final: the next call searches again.
  knownRegistration ??= (await findRegistration()) ?? (await waitServiceWorkerReady());
  return knownRegistration;
}

export function hasPwaUpdate(): boolean {
  // Reads the registration afresh, so the answer turns false once the waiting worker has taken
  // over.
  return isServiceWorkerUsable() && Boolean(knownRegistration?.waiting);
}

/** Lets a waiting worker take over. False when there is none, or when it does not do so in time. */
export async function activatePwaUpdate(): Promise<boolean> {
  const waiting = isServiceWorkerUsable() ? (await resolveServiceWorkerRegistration())?.waiting : null;
  if (!waiting) return false;
  // One signal ties both listeners below to this single attempt.
  const listening = new AbortController();
  const { signal } = listening;
  // Either sign is enough, the page getting a new controller or the worker reporting itself
  // activated.
  const takeover = new Promise<true>((resolve) => {
    navigator.serviceWorker.addEventListener("controllerchange", () => resolve(true), { signal });
    waiting.addEventListener("statechange", () => waiting.state === "activated" && resolve(true), { signal });
  });
  // Posted only after the listeners are set, since the takeover could otherwise pass unnoticed.
  postToWorker(waiting, { type: "SKIP_WAITING" });
  const tookOver = await resultWithin(takeover, ACTIVATION_TIMEOUT_MS);
  // Removes both listeners after a timeout too, so repeated attempts do not pile them up.
  listening.abort();
  // When the time runs out there is no value, and that counts as false.
  return tookOver ?? false;
}
