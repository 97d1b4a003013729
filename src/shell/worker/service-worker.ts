/** The entry of `sw.js`. A new worker takes over at once but reloads no page: pages know when that is safe. */
import { OUTBOX_SYNC_TAG } from "../../core/platform/service-worker/protocol";
import { answerNavigation, answerStaticAsset, deleteStaleCaches, offersOwnBuild, precacheAppShell } from "./app-shell";
import { handleStreamFetch } from "./file-streams";
import { handleNotificationClick, handlePush } from "./notifications";
import { flushOutboxQueue } from "./outbox/flush";
import { BUILD_NOTICE, handlePageMessage } from "./page-messages";
import { chooseRoute, type Route } from "./routing";
import { broadcast, scope } from "./scope";
import { handleShareFetch } from "./share-target";

declare global {
  interface ServiceWorkerGlobalScopeEventMap {
    sync: ExtendableEvent & { tag: string };
  }
}

const ANSWERS: Record<Route, (event: FetchEvent) => Promise<Response>> = {
  share: handleShareFetch,
  stream: handleStreamFetch,
  navigation: answerNavigation,
  asset: answerStaticAsset,
};

async function install(): Promise<void> {
  const isWhole = await precacheAppShell();
  // Until its release is whole, the build before it goes on, also offline. The browser tries again at its next check.
  if (!isWhole && scope.registration.active) throw new Error("The server has no index page of this build");
  await scope.skipWaiting();
}

async function activate(): Promise<void> {
  await deleteStaleCaches();
  await scope.clients.claim();
  if (await offersOwnBuild()) await broadcast(BUILD_NOTICE);
}

scope.addEventListener("install", (event) => event.waitUntil(install()));
scope.addEventListener("activate", (event) => event.waitUntil(activate()));
scope.addEventListener("message", (event) => event.waitUntil(handlePageMessage(event)));
scope.addEventListener("push", (event) => event.waitUntil(handlePush(event.data)));
scope.addEventListener("notificationclick", (event) => event.waitUntil(handleNotificationClick(event.notification)));

scope.addEventListener("sync", (event) => {
  if (event.tag === OUTBOX_SYNC_TAG) event.waitUntil(flushOutboxQueue());
});

scope.addEventListener("fetch", (event) => {
  const route = chooseRoute(event.request, scope.location.origin);
  if (route) event.respondWith(ANSWERS[route](event));
});
