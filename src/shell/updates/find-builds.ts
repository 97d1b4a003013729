/** Asks which build the worker has, and which one is released. An unknown id is the empty text. */
import { resultWithin } from "../../core/async/time-limit";
import { nearestWorker, postToWorker } from "../../core/platform/service-worker/controller";
import {
  ACTIVATION_TIMEOUT_MS,
  findRegistration,
  registerWorkerScript,
  waitServiceWorkerReady,
} from "../../core/platform/service-worker/registration";
import { isServiceWorkerUsable } from "../../core/platform/updates/service-worker-support";
import { asRecord, asText } from "../../core/readers";

const WORKER_TIMEOUT_MS = 1200;
const SCRIPT_TIMEOUT_MS = 1500;
const BUILD_DECLARATION = /BUILD_ID\s*=\s*"([^"]+)"/;

export interface OfferedBuilds {
  workerId: string;
  releasedId: string;
}

export async function waitRegistrationReady(): Promise<ServiceWorkerRegistration | null> {
  return (await findRegistration()) ?? waitServiceWorkerReady(WORKER_TIMEOUT_MS);
}

/** Listens by itself, because the window events carry only ids that are news to the page. */
async function requestBuildIdFromWorker(worker: ServiceWorker | null): Promise<string> {
  const listening = new AbortController();
  const answer = new Promise<string>((resolve) => {
    function onMessage({ data }: MessageEvent): void {
      const { type, buildId } = asRecord(data);
      if (type === "BUILD_ID" && asText(buildId)) resolve(asText(buildId));
    }
    navigator.serviceWorker.addEventListener("message", onMessage, { signal: listening.signal });
  });
  const asked = postToWorker(worker, { type: "GET_BUILD_ID" });
  const buildId = asked ? await resultWithin(answer, WORKER_TIMEOUT_MS) : null;
  listening.abort();
  return buildId ?? "";
}

/** The build of the server's worker script, once the index page is of that build too: a release can arrive in steps. */
async function fetchServiceWorkerBuildId(): Promise<string> {
  const request = new AbortController();
  const fetchText = async (url: string) => {
    const response = await fetch(url, { cache: "no-store", signal: request.signal });
    return response.ok ? response.text() : "";
  };
  const files = Promise.all([fetchText(`./sw.js?ts=${Date.now()}`), fetchText("./index.html")]);
  const [script = "", page = ""] = (await resultWithin(files, SCRIPT_TIMEOUT_MS)) ?? [];
  request.abort();
  const buildId = asText(BUILD_DECLARATION.exec(script)?.[1]);
  return page.includes(buildId) ? buildId : "";
}

export async function probeBuilds(registration: ServiceWorkerRegistration | null): Promise<OfferedBuilds> {
  const workerId = await requestBuildIdFromWorker(registration && nearestWorker(registration));
  return { workerId, releasedId: await fetchServiceWorkerBuildId() };
}

/** The build that a restart would start: the worker's, or the released one where there is no worker. */
export async function findBuildAfterReload(): Promise<string> {
  if (!isServiceWorkerUsable()) return "";
  const registration = await findRegistration();
  const worker = registration?.waiting ?? registration?.active;
  return worker ? requestBuildIdFromWorker(worker) : fetchServiceWorkerBuildId();
}

async function waitForActivation({ installing, waiting }: ServiceWorkerRegistration, limitMs: number): Promise<void> {
  const worker = installing ?? waiting;
  if (!worker) return;
  const settled = new Promise<void>((resolve) => {
    worker.addEventListener("statechange", () => ["activated", "redundant"].includes(worker.state) && resolve());
  });
  await resultWithin(settled, limitMs);
}

/** Has the browser fetch a new worker, and gives that time to take over. Null when none can be registered. */
export async function renewWorker(limitMs = ACTIVATION_TIMEOUT_MS): Promise<OfferedBuilds | null> {
  const registration = (await waitRegistrationReady()) ?? (await registerWorkerScript().catch(() => null));
  if (!registration) return null;
  await registration.update().catch(() => null);
  await waitForActivation(registration, limitMs);
  return probeBuilds(registration);
}
