/*
 * Builds a controlling worker, its registration and the container around them as plain event
 * targets, then installs them through `fakeDevice`. Messages to the worker end in a spy, and
 * `tellPage` plays those that come back.
 */
import { vi } from "vitest";
import { fakeDevice } from "./fake-device";

export function fakeWorker() {
  return Object.assign(new EventTarget(), { state: "installed", postMessage: vi.fn() });
}

/** Puts the page under the control of a worker; `members` are added to its registration. */
export function fakeServiceWorker<Members extends object>(members: Members, userAgent = "") {
  const controller = fakeWorker();
  // `members` come last, so they can also replace `active` or `update`.
  const registration = Object.assign(new EventTarget(), { active: controller, update: vi.fn(async () => {}) }, members);
  const container = Object.assign(new EventTarget(), {
    controller,
    ready: Promise.resolve(registration),
    getRegistration: vi.fn(async (): Promise<object | undefined> => registration),
    register: vi.fn(async () => registration),
  });
  // This replaces the whole `navigator`; a later `fakeDevice` call would drop the container again.
  fakeDevice({ serviceWorker: container, userAgent });
  const tellPage = (data: unknown) => container.dispatchEvent(new MessageEvent("message", { data }));
  return { controller, registration, container, tellPage };
}
