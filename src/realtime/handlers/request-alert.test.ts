/*
 * Checks what a request shows as a system notification and when it asks for a sound. Each test
 * calls `listen`, which stubs the browser's notification and puts spies on the tab notifier before
 * signing in, then passes frames to `receive` and reads the recorded calls.
 */
import { expect, test, vi } from "vitest";
import { PEER_ID } from "../../testing/messages";
import { signedIn } from "../../testing/signed-in";
import { getLazyTabNotifier } from "../notifier/lazy-tab-notifier";

function listen() {
  const notifier = getLazyTabNotifier();
  const notification = vi.fn();
  vi.stubGlobal("Notification", Object.assign(notification, { permission: "granted" }));
  vi.spyOn(document, "hasFocus").mockReturnValue(false);
  vi.spyOn(notifier, "shouldShowSystemNotification").mockReturnValue(true);
  // The answer is no, but the calls still record the keys that a sound was asked for.
  const shouldPlaySound = vi.spyOn(notifier, "shouldPlaySound").mockReturnValue(false);
  return { ...signedIn({ notifyInAppEnabled: true, notifySoundEnabled: true }), notification, shouldPlaySound };
}

test("a contact request shows its whole note, and is told from others by the note's beginning", () => {
  const { receive, notification, shouldPlaySound } = listen();
  const note = "я".repeat(100);
  receive({ type: "authz_request", from: "a", note });
  const shown = { body: `a: ${note}`, tag: "tolvira:authz_request:a", renotify: true, silent: true };
  expect(notification.mock.calls).toEqual([["Запрос авторизации", shown]]);
  // The key holds only the first 60 of the note's 100 characters, while the body above holds them
  // all.
  expect(shouldPlaySound.mock.calls).toEqual([[`authz_request:a:${note.slice(0, 60)}`]]);
});

test("an invitation from the user whose chat is open is shown once, without a sound", () => {
  const { receive, notification, shouldPlaySound } = listen();
  const invite = { type: "board_invite", from: PEER_ID, board: { id: "b", handle: "@news" } };
  receive(invite);
  // The first frame opened the request, so the repeat finds it open and skips the alert.
  receive(invite);
  expect(notification.mock.calls).toMatchObject([["Приглашение в доску: @news", { body: `От: ${PEER_ID}` }]]);
  expect(shouldPlaySound).not.toHaveBeenCalled();
});
