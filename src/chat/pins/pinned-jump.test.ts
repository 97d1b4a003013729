/*
 * Follows a jump to a pin that is not loaded yet: the search through older history, the notices it
 * shows and the ways it can end. Most cases start one search for message 7, disturb it, then let
 * the page with that message arrive and compare the last notice and the jumps made. Time is faked
 * throughout, since both the final jump and the limit on waiting for a page run on timers. The
 * last test covers the texts of the pin list.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createToastFeature, type ShowToast } from "../../core/appearance/toast-feature";
import type { Store } from "../../core/store";
import { signedInState, signedInStore } from "../../testing/app-store";
import { incoming, outgoing, PEER_ID, PEER_KEY } from "../../testing/messages";
import { createPinnedJump } from "./pinned-jump";
import { buildPinnedListMenu } from "./pinned-list";

beforeEach(() => {
  vi.useFakeTimers();
});

/**
 * The jump has already begun when this returns: message 7 is missing from the store, so the
 * loading notice is up and the search waits. `loadPage` brings the message in at index 1.
 */
function seekUnloadedPin() {
  const store = signedInStore({ conversations: { [PEER_KEY]: [incoming(50)] } });
  const effects = { showToast: vi.fn<ShowToast>(), ensureIndexVisible: vi.fn(), jumpToChatMsgIdx: vi.fn() };
  const jump = createPinnedJump({ store, send: () => true, ...effects });
  jump.jumpToPinnedMessage(PEER_KEY, 7);
  const loadPage = () => store.set({ conversations: { [PEER_KEY]: [incoming(6), incoming(7), incoming(50)] } });
  return { store, loadPage, ...effects, ...jump };
}

/**
 * A change of the same conversation that does not bring message 7, so the search must go on
 * waiting.
 */
const addLiveMessage = (store: Store) => store.set({ conversations: { [PEER_KEY]: [incoming(50), incoming(51)] } });

type Seek = ReturnType<typeof seekUnloadedPin>;
/**
 * Cancel is the first action of the latest notice, so this must be pressed before another notice
 * replaces it.
 */
const pressCancel = ({ showToast }: Seek) => showToast.mock.lastCall?.[1]?.actions?.[0]?.onClick?.();

// The last column holds the calls of the jump. Message 7 is at index 1 of 6, 7, 50, and 6 is at
// index 0. Message 50 is loaded from the start, so that jump goes to index 0 at once and shows no
// notice; the loading text of the overtaken search is then the last one.
test.each<[string, (seek: Seek) => void, string, number[][]]>([
  ["is left alone", () => {}, "История загружена", [[1]]],
  ["hears a live message", ({ store }) => addLiveMessage(store), "История загружена", [[1]]],
  ["is cancelled", pressCancel, "Загружаем историю…", []],
  ["loses its chat", ({ store }) => store.set({ selected: null }), "Загружаем историю…", []],
  ["is overtaken", (seek) => seek.jumpToPinnedMessage(PEER_KEY, 6), "История загружена", [[0]]],
  ["is overtaken by a loaded pin", (seek) => seek.jumpToPinnedMessage(PEER_KEY, 50), "Загружаем историю…", [[0]]],
])("a seek that %s", async (_, disturb, lastToast, jumps) => {
  const seek = seekUnloadedPin();
  disturb(seek);
  // Lets the waiting promises and zero timers run, so that the disturbance has taken effect before
  // the page arrives.
  await vi.advanceTimersByTimeAsync(0);
  seek.loadPage();
  await vi.runAllTimersAsync();
  expect(seek.showToast.mock.lastCall?.[0]).toBe(lastToast);
  expect(seek.jumpToChatMsgIdx.mock.calls).toEqual(jumps);
});

test("the notice of a seek goes when another chat is opened", async () => {
  const store = signedInStore({ conversations: { [PEER_KEY]: [incoming(50)] } });
  // The real toast feature is used here because the search compares the toast in the store with
  // its own before it clears it; a mock would leave nothing there to compare.
  const { showToast } = createToastFeature({ store, toastHost: document.body });
  const effects = { showToast, ensureIndexVisible: vi.fn(), jumpToChatMsgIdx: vi.fn() };
  createPinnedJump({ store, send: () => true, ...effects }).jumpToPinnedMessage(PEER_KEY, 7);
  expect(store.get()).toMatchObject({ toast: { message: "Загружаем историю…" }, status: "Загружаем историю…" });
  store.set({ selected: { kind: "dm", id: "other" } });
  await vi.advanceTimersByTimeAsync(0);
  expect(store.get()).toMatchObject({ toast: null, status: "" });
});

test("a page that never comes is reported", async () => {
  const { showToast } = seekUnloadedPin();
  // Just as long as the search waits for one page.
  await vi.advanceTimersByTimeAsync(2600);
  expect(showToast.mock.lastCall?.[0]).toBe("Не удалось загрузить историю (таймаут)");
});

// Message 3 is an own text of 120 characters and is cut to 87 and an ellipsis. Message 2 has only
// its file marker as text, so the file name is shown, and message 1 is not in the conversation.
test("the list names long, file and unloaded pins", () => {
  const file = incoming(2, { text: "[file] a.pdf", attachment: { kind: "file", name: "a.pdf", size: 1 } });
  const conversations = { [PEER_KEY]: [file, outgoing(3, { text: "x".repeat(120) })] };
  const state = signedInState({ conversations, pinnedMessages: { [PEER_KEY]: [3, 2, 1] } });
  expect(buildPinnedListMenu(state, PEER_KEY, document.body)).toMatchObject({
    title: "Закреплённые (3)",
    items: [
      { id: "pinned_jump:3", label: `${"x".repeat(87)}…`, subLabel: "Вы" },
      { label: "Файл: a.pdf", subLabel: PEER_ID },
      { label: "Сообщение #1", subLabel: "Не загружено" },
      { separator: true },
      { id: "pinned_unpin_all" },
    ],
  });
});
