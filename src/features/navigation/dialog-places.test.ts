/*
 * Checks which dialog is in front, which ones wait and which are dropped as the user moves between
 * pages and chats. The tests run on a signed-in store with keepDialogsInPlace subscribed, so a
 * change of page or chat is enough to make dialogs go and come. They open and close dialogs
 * through the state functions and then read the modal and the waiting list.
 */
import { expect, test } from "vitest";
import type { ModalOf, ModalState } from "../../core/model/dialogs/modal-state";
import { withDialog, withLateDialog, withoutDialog } from "../../core/model/state/dialogs";
import { withPage } from "../../core/model/state/navigation";
import { withViewer } from "../../files/viewer/viewer-record";
import { withUserLoggedOut } from "../../realtime/sign-in/signed-out-state";
import { signedInStore } from "../../testing/app-store";
import { PEER, PEER_ID, PEER_KEY } from "../../testing/messages";
import { keepDialogsInPlace } from "./dialog-places";

const form = { kind: "invite_user", peer: PEER_ID } as const;
const question = { kind: "confirm" } as ModalOf<"confirm">;
const call = { kind: "call" } as ModalOf<"call">;
const update = { kind: "update" } as const;

/**
 * The subscription is made before a test opens its first dialog, so every later move of the user
 * is seen.
 */
function setUp() {
  const store = signedInStore();
  keepDialogsInPlace(store);
  return {
    store,
    open: (dialog: ModalState) => store.set((state) => withDialog(state, dialog)),
    close: () => store.set(withoutDialog),
    front: () => store.get().modal?.kind ?? null,
  };
}

// On the page the form is set aside and comes back in the chat, the question is gone for good, and
// the call stays in front throughout.
test.each([
  [form, null, "invite_user"],
  [question, null, null],
  [call, "call", "call"],
])("%j, when the user opens a page, leaves %s there, and %s in the chat", (dialog, onPage, inChat) => {
  const { store, open, front } = setUp();
  open(dialog);
  store.set((state) => withPage(state, "search"));
  expect(front()).toBe(onPage);
  store.set((state) => withPage(state, "main"));
  expect(front()).toBe(inChat);
});

test("the user's work comes back after what has covered it, and what nobody asked for comes last", () => {
  const { store, open, close, front } = setUp();
  open(form);
  open(question);
  open(call);
  // Announced twice on purpose: the order below lists the update just once.
  for (const _ of [1, 2]) store.set((state) => withLateDialog(state, update));
  const order = [];
  // Each close brings up the next waiting dialog, and the loop ends when none is left. The
  // question is missing from the result because it does not wait once covered.
  for (; front(); close()) order.push(front());
  expect(order).toEqual(["call", "invite_user", "update"]);
});

test.each([question, form, call])(
  "an update is announced once %j is off the screen, wherever the user is then",
  (dialog) => {
    const { store, open, close, front } = setUp();
    open(dialog);
    store.set((state) => withLateDialog(state, update));
    expect(front()).toBe(dialog.kind);
    // The move to another chat takes the question or the form off the screen, but not the call,
    // which has to be closed.
    store.set({ selected: { ...PEER, id: "other" } });
    if (dialog === call) close();
    expect(front()).toBe("update");
  },
);

test.each(["welcome", "auth", "logout"] as const)(
  "an update takes the place of the %s screen, and keeps it",
  (kind) => {
    const { store, open, close, front } = setUp();
    open({ kind });
    store.set((state) => withLateDialog(state, update));
    expect(front()).toBe("update");
    open({ kind });
    expect(front()).toBe("update");
    // Nothing comes up after the update, so the screen that it replaced was not kept waiting
    // behind it.
    close();
    expect(front()).toBeNull();
  },
);

test("a form that is asked for again, here or in another chat, is the same one", () => {
  const { store, open } = setUp();
  open(form);
  open({ ...form });
  store.set({ selected: { ...PEER, id: "other" } });
  open({ ...form });
  expect(store.get()).toMatchObject({ modal: form, waitingDialogs: [] });
  // The match above would also accept an equal copy; this proves that the first object is still
  // the one in use.
  expect(store.get().modal).toBe(form);
});

test("a file whose chat the user has left does not open", () => {
  const { store, front } = setUp();
  const file = { fileId: "f", url: "blob:f", name: "a.png", size: 1, mime: null, caption: null, msgIdx: null };
  // The selected chat now differs from the chatKey of the file, as if the user had moved on during
  // the loading.
  store.set({ selected: { ...PEER, id: "other" } });
  store.set((state) => withViewer(state, { ...file, chatKey: PEER_KEY }));
  expect(front()).toBeNull();
});

test("no form waits for the next account, but an update does", () => {
  const { store, open } = setUp();
  open(form);
  store.set((state) => withLateDialog(state, update));
  // Makes sure that the update is waiting behind the form before the sign-out, which then drops
  // the form and brings the update to the front.
  expect(store.get().waitingDialogs).toHaveLength(1);
  expect(withUserLoggedOut(store.get())).toMatchObject({ modal: update, waitingDialogs: [] });
});
