/** The caches that let the app start offline. No failure of a cache stops the worker or a request. */
import { sleep } from "../../core/async/sleep";
import { PREFS_CACHE } from "../../core/platform/service-worker/prefs-cache";
import { CACHE_PREFIX } from "../../core/platform/service-worker/protocol";
import { isCacheableResponse, isPage } from "./routing";
import { orNull, scope } from "./scope";

const CACHE = CACHE_PREFIX + BUILD_ID;
const RUNTIME_CACHE = `${CACHE_PREFIX}runtime`;
const RUNTIME_LIMIT = 220;
const INDEX_URL = "./index.html";
/** Hosts that limit requests mostly allow ten a second. */
const PAUSE_MS = 100;

/** A tag that loads a script or a style sheet. It reaches into no other tag, or one of the app's own could go with it. */
const LOADING_TAG = /<(?:script[^<>]*>\s*<\/script|link[^<>]*stylesheet[^<>]*)>/gi;
/** The app's own addresses name no host, unless the operator has its files served from another one. */
const TAG_HOST = /\s(?:src|href)=["']?(?:https?:)?\/\/([^\s"'/?>]+)/i;

/** Past the HTTP cache, which may still hold another build's index page. */
function freshRequest(url: string): Request {
  return new Request(url, { cache: "reload" });
}

/**
 * Antivirus programs add tags to a page on its way. Once such a program is off, its host is silent, and each start would
 * wait for that.
 */
function dropForeignTags(html: string): string {
  const { host } = scope.location;
  const isOwn = (tag: string) =>
    (TAG_HOST.exec(tag)?.[1] ?? host) === host || PRECACHE_URLS.some((url) => tag.includes(url.slice(1)));
  return html.replace(LOADING_TAG, (tag) => (isOwn(tag) ? tag : ""));
}

/** The server's index page. Null while that is another build's: a release can arrive file by file. */
async function fetchOwnPage(): Promise<Response | null> {
  const page = await orNull(fetch(freshRequest(INDEX_URL)));
  const html = page && (await orNull(page.clone().text()));
  if (!page || !html?.includes(BUILD_ID)) return null;
  const ownHtml = dropForeignTags(html);
  return ownHtml === html ? page : new Response(ownHtml, page);
}

/** Whether a restart of the app would start this worker's build. */
export async function offersOwnBuild(): Promise<boolean> {
  return Boolean((await findCached(CACHE, INDEX_URL)) ?? (await fetchOwnPage()));
}

/**
 * Answers false when the server does not have this build's index page, without which the rest is of no use, or when the
 * network goes away meanwhile.
 */
export async function precacheAppShell(): Promise<boolean> {
  const page = await fetchOwnPage();
  if (!page) return false;
  const cache = await orNull(caches.open(CACHE));
  if (!cache) return true;
  await orNull(cache.put(INDEX_URL, page));
  const urls = PRECACHE_URLS.filter((url) => url !== INDEX_URL);
  // The page has just loaded most files whose names carry a hash, so they may come from the HTTP cache.
  const added = await Promise.allSettled(
    urls.map((url) => cache.add(url.startsWith("./assets/") ? url : freshRequest(url))),
  );
  let missing = urls.filter((_, index) => added[index]?.status === "rejected");
  // Hosts that limit requests refuse much of such a burst, but not one file after the other. A short outage costs the files
  // whose turn comes in it, so there are more rounds until one brings nothing. Whether the network was there for that one is
  // told by the page, which comes first in each.
  while (missing.length > 0) {
    await sleep(PAUSE_MS);
    const isPageThere = (await fetchOwnPage()) !== null;
    const wanted = missing;
    missing = [];
    for (const url of wanted) {
      await sleep(PAUSE_MS);
      await cache.add(freshRequest(url)).catch(() => missing.push(url));
    }
    if (missing.length === wanted.length) return isPageThere;
  }
  return true;
}

/**
 * A worker that was unregistered while a tab still used it comes back with the next registration as it is:
 * it is neither installed nor activated again, so it has no cache and does not control the new page.
 */
export async function restoreInstallation(): Promise<void> {
  // Pages ask during the first installation too, and a second one beside it would double the requests.
  if (scope.registration.active && !(await findCached(CACHE, INDEX_URL))) await precacheAppShell();
  await orNull(scope.clients.claim());
}

export async function deleteStaleCaches(): Promise<void> {
  const names = (await orNull(caches.keys())) ?? [];
  const stale = names.filter((name) => name.startsWith(CACHE_PREFIX) && name !== CACHE && name !== PREFS_CACHE);
  await Promise.allSettled(stale.map((name) => caches.delete(name)));
}

/** The page's requests carry other headers than the worker's own, so "Vary" would hide every entry. */
async function findCached(cacheName: string, request: RequestInfo): Promise<Response | null> {
  return (await orNull(caches.match(request, { cacheName, ignoreVary: true }))) ?? null;
}

export async function answerNavigation({ request }: FetchEvent): Promise<Response> {
  const page = await findCached(CACHE, INDEX_URL);
  if (!page) return fetch(request);
  // Some hosts redirect "/index.html" to "/", and a navigation refuses a response that was redirected.
  return page.redirected ? new Response(page.body, page) : page;
}

export async function answerStaticAsset(event: FetchEvent): Promise<Response> {
  const { request } = event;
  for (const cacheName of [CACHE, RUNTIME_CACHE]) {
    const cached = await findCached(cacheName, request);
    // The precache takes whatever the network puts in place of a file.
    if (cached && !isPage(cached)) return cached;
  }
  const response = await fetch(request);
  if (isCacheableResponse(response)) event.waitUntil(orNull(keepInRuntimeCache(request, response.clone())));
  return response;
}

async function keepInRuntimeCache(request: Request, response: Response): Promise<void> {
  const cache = await caches.open(RUNTIME_CACHE);
  await cache.put(request, response);
  await trimRuntimeCache(cache);
}

/** Keys come in the order of insertion, so the oldest go first. */
async function trimRuntimeCache(cache: Cache): Promise<void> {
  for (const key of (await cache.keys()).slice(0, -RUNTIME_LIMIT)) await cache.delete(key);
}
