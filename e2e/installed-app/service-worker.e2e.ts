/*
 * Tests the service worker against a real build: what it stores, how it survives bad hosts and
 * deploys, and what it passes between the page, shares and streams. Most tests open the app, wait
 * for the worker and then inspect the caches or the events that reach the window. Server trouble
 * is staged by listeners on the loopback server that rewrite a request's address before the
 * gateway handles it, or by pointing the gateway at another site folder. Such folders are made
 * under the test's own output path, so dist stays as it was.
 */
import { cpSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import type { IncomingMessage, ServerResponse } from "node:http";
import { join } from "node:path";
import { expect, type Page } from "@playwright/test";
import { submitShare, tellWorker, waitForWorker } from "../support/device/service-worker";
import { test } from "../support/fixture";
import { buildRelease } from "../support/release";
import { APP_HOST } from "../support/test-gateway";

const cacheNames = (page: Page) => page.evaluate(async () => (await caches.keys()).sort());

/** Collects the details of a window event, from this and from later documents of the page. */
async function collectEvents(page: Page, name: string): Promise<unknown[]> {
  // The array is returned at once and fills later, so callers poll it or read it after a step that
  // must have brought an event.
  const details: unknown[] = [];
  // The function lives on across navigations, unlike the page's own variables. Its name is fixed,
  // so a page can collect one kind of event: exposing the same name again throws.
  await page.exposeFunction("collectDetail", (detail: unknown) => details.push(detail));
  // File objects would not survive the trip to the test, so their names stand in for them.
  await page.addInitScript(`addEventListener("${name}", ({ detail }) => {
    collectDetail({ ...detail, ...(detail.files && { files: detail.files.map((file) => file.name) }) });
  })`);
  return details;
}

async function openApp(page: Page): Promise<void> {
  await page.goto("/");
  await waitForWorker(page);
}

test("after one visit the app starts without the server", async ({ page, context, gateway }, info) => {
  await openApp(page);
  // With the browser's own HTTP cache emptied, it cannot answer in place of the worker's stored
  // files.
  await (await context.newCDPSession(page)).send("Network.clearBrowserCache");
  // The gateway now points at a folder that nothing has filled, so a request that got past the
  // offline mode would find no app there either.
  gateway.serveSite(info.outputPath("nothing"));
  await context.setOffline(true);
  await page.goto("/?from=home");
  await expect(page.locator(".boot")).toBeHidden();
  await expect(page.getByText("Добро пожаловать в Толвиру")).toBeVisible();
});

test("the first visit fetches no script twice", async ({ page, loopback }) => {
  const scripts: (string | undefined)[] = [];
  // Listening on the server counts requests of the page and of the worker alike, which a listener
  // on the page might not.
  const note = ({ url }: IncomingMessage) => url?.startsWith("/assets/") && scripts.push(url);
  loopback.server.on("request", note);
  await openApp(page);
  loopback.server.off("request", note);
  expect(scripts).not.toEqual([]);
  expect(scripts).toEqual([...new Set(scripts)]);
});

test("the stored page has no tag of an antivirus program, whose host is silent once that is off", async ({
  page,
  gateway,
}, info) => {
  // Three spellings of a foreign tag: quoted with a scheme, upper case without quotes or scheme,
  // and a stylesheet link in single quotes.
  const foreign = [
    '<script type="text/javascript" src="https://127.0.0.1:9/main.js?attr=a" charset="UTF-8"></script>',
    "<SCRIPT SRC=//127.0.0.1:9/main.js></SCRIPT>",
    "<link rel='stylesheet' crossorigin='anonymous' href='http://127.0.0.1:9/main.css'/>",
  ];
  // These must stay: a script from the app's own host, a stylesheet under the skins path, and a
  // tag that is mere text inside an inline script.
  const harmless = [
    `<script src="//${APP_HOST}/icons/none.js"></script>`,
    '<link rel="stylesheet" href="//127.0.0.1:9/skins/velmora-exact.css">',
    `<script>self.example = '<script src="//127.0.0.1:9/main.js">';</script>`,
  ];
  // In the replacement, $& stands for the matched <head>, so the tags land right after it.
  const pageWith = (tags: string[]) => readFileSync("dist/index.html", "utf8").replace("<head>", `$&${tags.join("")}`);
  const site = info.outputPath("site");
  cpSync("dist", site, { recursive: true });
  writeFileSync(join(site, "index.html"), pageWith([...foreign, ...harmless]));
  gateway.serveSite(site);

  await openApp(page);
  // The whole text is compared, so the worker may remove the foreign tags but change nothing else.
  expect(await page.evaluate(async () => (await caches.match("./index.html"))?.text())).toBe(pageWith(harmless));
});

test("a host that refuses many requests at once, and is gone for a second, still gives the worker all files", async ({
  page,
  loopback,
}) => {
  let served = 0;
  let servesAgainAt = 0;
  // Each request that is let through closes the host for 50 ms, and the tenth for a whole second.
  // After one served at 0 ms, a request at 30 ms is refused and one at 60 ms is served. Refused
  // requests neither count nor extend the pause. The worker's requests are told by their referrer,
  // and index.html is exempt.
  const refuseHaste = (request: IncomingMessage) => {
    if (!request.headers.referer?.endsWith("/sw.js") || request.url === "/index.html") return;
    if (Date.now() < servesAgainAt) request.url = "/refused";
    else servesAgainAt = Date.now() + (++served === 10 ? 1000 : 50);
  };
  // Prepended so that the address is rewritten before the gateway's own listener reads it.
  loopback.server.prependListener("request", refuseHaste);
  await openApp(page);
  loopback.server.off("request", refuseHaste);

  const findMissing = async (files: string[]) => {
    // A file that is not stored gives undefined at its own index, which the filter below uses to
    // name it.
    const stored = await Promise.all(files.map((file) => caches.match(`./assets/${file}`)));
    return files.filter((_, index) => !stored[index]);
  };
  expect(await page.evaluate(findMissing, readdirSync("dist/assets"))).toEqual([]);
});

test("a new build takes over although one of its files is missing", async ({ page, gateway }, info) => {
  const builds = await collectEvents(page, "tolvira:pwa-build");
  await openApp(page);
  // Neither cache belongs to a build, so the clean-up of old builds must leave both alone.
  const kept = ["tolvira-web-cache-prefs", "tolvira_file_blob_cache_v1"];
  await page.evaluate((names) => Promise.all(names.map((name) => caches.open(name))), kept);

  const release = info.outputPath("release");
  const buildId = await buildRelease(release);
  // One file of the new build will be answered with an error, which must not keep the worker from
  // installing.
  rmSync(join(release, "icons/icon-512.png"));
  gateway.serveSite(release);
  // Nobody has touched the page, so it reloads with the new build.
  const reloaded = page.waitForEvent("load");
  // The wait for the load event is already set up, so a quick reload cannot slip past it.
  await page.evaluate(() => dispatchEvent(new Event("online")));
  await reloaded;

  await expect.poll(() => builds.at(-1)).toEqual({ buildId });
  // The runtime cache is left out, as it is no part of this check. The list is otherwise exact, so
  // the cache of the previous build must be gone.
  const names = async () => (await cacheNames(page)).filter((name) => !name.endsWith("-runtime"));
  await expect.poll(names).toEqual([`tolvira-web-cache-${buildId}`, ...kept]);
  expect(await page.evaluate(async () => (await caches.match("./boot.js"))?.ok)).toBe(true);
});

test("a script that was missing for a moment amid a deploy is there, though the browser keeps the 404", async ({
  page,
  gateway,
  loopback,
}, info) => {
  await openApp(page);
  const release = info.outputPath("release");
  const buildId = await buildRelease(release);
  // Finds the new build's entry script in its page, as a path without the leading slash.
  const [entry = ""] = /assets\/index-[^"]+\.js/.exec(readFileSync(join(release, "index.html"), "utf8")) ?? [];
  const missOnce = (request: IncomingMessage, response: ServerResponse) => {
    // Only the first request for the script is spoiled; the listener then removes itself, and the
    // file is there again. The header lets the browser keep the failed answer for an hour, so a
    // plain second fetch could get the same 404 without asking the server.
    if (request.url !== `/${entry}`) return;
    loopback.server.off("request", missOnce);
    request.url = "/assets/missing.js";
    response.setHeader("Cache-Control", "max-age=3600");
  };
  loopback.server.prependListener("request", missOnce);
  gateway.serveSite(release);
  const reloaded = page.waitForEvent("load");
  await page.evaluate(() => dispatchEvent(new Event("online")));
  await reloaded;
  await expect(page.locator("#auth-pages")).toBeVisible();
  expect(await cacheNames(page)).toContain(`tolvira-web-cache-${buildId}`);
});

test("a network's sign-in page that came in place of the app's files is not kept", async ({ page, loopback }) => {
  const answerWithPage = (request: IncomingMessage) => {
    // Browsers send "empty" for fetch calls, while page loads and script tags name their own kind.
    const isAskedByWorker = request.headers["sec-fetch-dest"] === "empty";
    // The page may fetch its modules through the worker by then.
    const isNeeded = request.url === "/index.html" || request.url?.startsWith("/assets/");
    // The substitute is an existing HTML page, so the worker gets a successful answer of the wrong
    // type and not an error it could tell by status.
    if (isAskedByWorker && !isNeeded) request.url = "/ios-input-lab.html";
  };
  const fetchedTypes = () =>
    page.evaluate(() => {
      // The second address differs by its query, so it is checked as an entry of its own.
      const icons = ["./icons/icon.svg", "./icons/icon.svg?v=1"];
      return Promise.all(icons.map(async (url) => (await fetch(url)).headers.get("Content-Type")));
    });
  loopback.server.prependListener("request", answerWithPage);
  await openApp(page);
  expect(await fetchedTypes()).toEqual(Array(2).fill("text/html; charset=utf-8"));
  loopback.server.off("request", answerWithPage);
  // The same two addresses now give the real icon, which they could not if the HTML had been
  // stored under them.
  expect(await fetchedTypes()).toEqual(Array(2).fill("image/svg+xml"));
});

test("the runtime cache keeps the newest 220 assets", async ({ page }) => {
  await openApp(page);
  await page.evaluate(async () => {
    // Fetched one after another so that the age of the entries follows their number. With 230
    // icons and room for 220, at least the first ten have to go.
    for (let index = 0; index < 230; index += 1) await (await fetch(`./icons/icon.svg?n=${index}`)).blob();
  });
  const queries = () =>
    page.evaluate(async () => {
      const keys = await (await caches.open("tolvira-web-cache-runtime")).keys();
      return keys.map(({ url }) => new URL(url).search);
    });
  // Storing may lag behind the fetch, so the last icon is awaited before the size is judged.
  await expect.poll(queries).toContain("?n=229");
  await expect.poll(queries).toHaveLength(220);
  expect(await queries()).not.toContain("?n=0");
});

test("a stream that the page feeds is saved under its Cyrillic name", async ({ page }) => {
  const opened = await collectEvents(page, "tolvira:pwa-stream-ready");
  await openApp(page);
  const started = page.waitForEvent("download");
  // Loading the address in a frame opens the stream and starts the download. The file id is sent
  // encoded: "f%201" comes back in the event as "f 1".
  await page.evaluate(() => {
    const src = "/__tolvira_stream__/files/f%201?sid=s1&mime=text/html&name=отчёт.html";
    document.body.append(Object.assign(document.createElement("iframe"), { src, hidden: true }));
  });
  // Chunks are sent after the worker has announced the stream, so there is one to receive them.
  await expect.poll(() => opened).toEqual([{ type: "PWA_STREAM_READY", streamId: "s1", fileId: "f 1" }]);
  for (const text of ["<b>раз", " два"]) {
    await tellWorker(page, { type: "PWA_STREAM_CHUNK", streamId: "s1", chunk: new TextEncoder().encode(text) });
  }
  await tellWorker(page, { type: "PWA_STREAM_END", streamId: "s1" });

  const download = await started;
  expect(download.suggestedFilename()).toBe("отчёт.html");
  // The two chunks arrive joined and in order, and the HTML is saved as a file instead of being
  // shown in the frame.
  expect(readFileSync(await download.path(), "utf8")).toBe("<b>раз два");
});

test("shared content reaches the page that it opens, unless another site posted it", async ({ page, baseURL }) => {
  const shares = await collectEvents(page, "tolvira:pwa-share");
  await openApp(page);
  // The same scheme as the app: from https to http the browser sends no referrer to judge by.
  await page.route("http://other.test/", (route) => route.fulfill({ contentType: "text/html", body: "<body>" }));
  await page.goto("http://other.test/");
  // A form on another site posts here. The app still opens, but the text must not reach it.
  await submitShare(page, `${baseURL}/share/`, "подброшено");
  await expect(page.locator(".boot")).toBeHidden();

  await submitShare(page, "./share/", " Привет ", ["a.txt"]);
  await expect(page).toHaveURL("/");
  await expect(page.locator("header")).toContainText("Сначала войдите или зарегистрируйтесь");
  // The event may come twice: once from the worker, and again when the features have loaded.
  const genuine = { files: ["a.txt"], title: "", text: "Привет", url: "" };
  // The collector has run since the start, so the first event being the genuine one shows that the
  // foreign post brought none. If there was just one event, both entries are the same.
  expect([shares[0], shares.at(-1)]).toEqual([genuine, genuine]);
});

test("the outbox copy outlives its page until it is cleared", async ({ page }) => {
  const requestCopy = () =>
    page.evaluate(() => {
      // The worker answers on the port that is handed to it, which ties the reply to this request.
      // Without a controlling worker nothing is sent and the promise stays open, so the app must
      // be opened first.
      const { port1, port2 } = new MessageChannel();
      navigator.serviceWorker.controller?.postMessage({ type: "PWA_OUTBOX_REQUEST", userId: "1" }, [port2]);
      return new Promise((resolve) => {
        port1.onmessage = ({ data }) => resolve(data.outbox);
      });
    });
  // The ids run against the timestamps, so sorting by id would give the wrong order.
  const older = { localId: "b", ts: 1, text: "раз", to: "7" };
  const newer = { localId: "a", ts: 2, text: "два", to: "7" };
  await openApp(page);
  // Sent with the newer message first; the copy comes back ordered by time, and the older message,
  // sent without a status, has become "queued".
  await tellWorker(page, { type: "PWA_OUTBOX_SYNC", userId: "1", outbox: { "dm:7": [newer, older] } });
  // A new document has none of the old page's memory, so what it gets back must have been kept by
  // the worker.
  await openApp(page);
  expect(await requestCopy()).toMatchObject({ "dm:7": [{ ...older, status: "queued" }, newer] });
  await tellWorker(page, { type: "PWA_OUTBOX_CLEAR", userId: "1" });
  // After the clearing the worker still replies, with an empty object.
  expect(await requestCopy()).toEqual({});
});

test("the keyboard pages open past the worker and show their attributes", async ({ page }) => {
  await openApp(page);

  // These are pages of their own, so a worker that answered each navigation with the app's page
  // would hide them.
  await page.goto("/ios-input-bar-test.html");
  await page.getByLabel("contenteditable").check();
  await page.getByLabel("workaround").check();
  await expect(page.locator("#field-area > *")).toBeFocused();
  await expect(page.locator("#info")).toContainText('autocorrect="on" autocapitalize="sentences"');

  await page.goto("/ios-input-lab.html");
  await expect(page).toHaveTitle("Tolvira — iOS Input Lab");

  await page.goto("/labs/ios-input-assistant.html");
  await page.getByRole("button", { name: "Preset: strict" }).click();
  await expect(page.locator("pre")).toContainText("autocorrect=off · spellcheck=false · autocapitalize=none");

  await page.goto("/repro/ios-input-assistant.html");
  await page.locator("[value=strict]").check();
  await page.locator("[value=off]").check();
  await expect(page.locator("pre").last()).toContainText('autocorrect="off" autocapitalize="off"');
});
