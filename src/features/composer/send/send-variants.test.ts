/*
 * Tests the other ways to send besides the plain button: the send menu, the long press that opens
 * it, the schedule dialog and forwarding. Each feature works on a signed-in store, with `sendChat`
 * replaced by a mock that accepts everything unless a test says otherwise. What the user would see
 * is read back from the store, as the open dialog or the status. The clock is faked, so presses
 * and scheduled times are exact.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { formatDatetimeLocal } from "../../../core/format/time/datetime-local";
import type { AppState } from "../../../core/model/app-state";
import type { ChatTarget } from "../../../core/model/chat-target";
import type { SendChat } from "../../../core/model/composer";
import type { FriendEntry } from "../../../core/model/directory";
import { DAY_MS } from "../../../core/units";
import { signedInStore } from "../../../testing/app-store";
import { incoming, outboxEntry, PEER, PEER_ID, PEER_KEY, SELF_ID, unsent } from "../../../testing/messages";
import { createForwardActions } from "./forward-actions";
import { createScheduleSubmitFeature } from "./schedule-submit";
import { createSendButtonMenuFeature } from "./send-button-menu";
import { createComposerSendMenuFeature } from "./send-menu";

const GROUP: ChatTarget = { kind: "group", id: "grp-1" };
/**
 * The cast allows an entry with just the two fields that matter here, the id and whether the
 * contact is online.
 */
const contact = (online: boolean) => ({ friends: [{ id: PEER_ID, online } as FriendEntry] });

beforeEach(() => {
  // The clock stands on a whole minute, so a time written for the dialog's field and parsed again
  // is the same number even if the field drops seconds. Months count from zero, so 4 is May.
  vi.useFakeTimers({ now: new Date(2026, 4, 13, 9, 30) });
  document.body.replaceChildren();
});

/**
 * Toasts are written to `status` and closing sets `modal` to null, so the tests can check both in
 * the store without mocks.
 */
function dialogOptions(state: Partial<AppState>) {
  const store = signedInStore(state);
  return {
    store,
    sendChat: vi.fn<SendChat>(() => true),
    closeModal: () => store.set({ modal: null }),
    showToast: (status: string) => store.set({ status }),
  };
}

describe("the send menu", () => {
  // The last column lists the enabled items alone. With a blank text or an open edit the menu
  // still opens, but the list is empty because its items are disabled.
  test.each<[Partial<AppState>, string, string[]]>([
    [contact(true), "hi", ["Отправить без звука", "Запланировать"]],
    [contact(false), "hi", ["Отправить без звука", "Запланировать", "Когда будет онлайн"]],
    [contact(false), " ", []],
    [{ editing: { key: PEER_KEY, id: 1, prevDraft: "" } }, "hi", []],
    [{ selected: { kind: "dm", id: SELF_ID } }, "hi", ["Напомнить"]],
  ])("with %o and %j it enables %o", (state, text, labels) => {
    const store = signedInStore(state);
    createComposerSendMenuFeature({ store, getComposerRawText: () => text, markUserActivity: vi.fn() }).openSendMenu(
      1,
      2,
    );
    const { modal } = store.get();
    const items = modal?.kind === "context_menu" ? modal.payload.items : null;
    expect(items?.filter((item) => !item.disabled).map((item) => item.label)).toEqual(labels);
  });

  // The press must last 520 ms and may drift 12 px: one millisecond less or one pixel more and
  // nothing opens.
  test.each([
    [519, 0, false],
    [520, 12, true],
    [520, 13, false],
  ])("a press of %i ms that drifts %i px opens it and swallows one click: %s", (ms, clientX, opens) => {
    const button = document.createElement("button");
    const openSendMenu = vi.fn();
    const menu = createSendButtonMenuFeature({ store: signedInStore(), openSendMenu });
    menu.bind(button);
    button.dispatchEvent(new PointerEvent("pointerdown"));
    // The press began at the default coordinate 0, so `clientX` is the drift itself.
    button.dispatchEvent(new PointerEvent("pointermove", { clientX }));
    vi.advanceTimersByTime(ms);
    const click = () => menu.consumeSuppressedSendClick(new Event("click"));
    // The first click is swallowed if the menu opened. The second must get through in either case,
    // or the next real send would be lost.
    expect([openSendMenu.mock.calls.length > 0, click(), click()]).toEqual([opens, opens, false]);
  });
});

describe("the schedule dialog", () => {
  // Has no `edit`, so it stands for a new message; the test of a waiting one adds it.
  const modal = { kind: "send_schedule", target: PEER, text: "later" } as const;

  function setUp(state: Partial<AppState>, aheadMs = 60_000) {
    const options = { ...dialogOptions(state), scheduleSaveOutbox: vi.fn(), drainOutbox: vi.fn() };
    const feature = createScheduleSubmitFeature(options);
    // The time is worked out on submit and passed as text, the form in which the dialog's field
    // gives it.
    const submit = () => feature.sendScheduleSubmit(formatDatetimeLocal(Date.now() + aheadMs));
    return { ...options, ...feature, submit };
  }

  // Zero milliseconds ahead shows that the present moment counts as passed, and 366 days is one
  // day over the limit.
  test.each([
    [0, "Время уже прошло — выберите будущее"],
    [366 * DAY_MS, "Максимум — 365 дней вперёд"],
  ])("a time %i ms ahead is refused", (aheadMs, message) => {
    const { store, submit } = setUp({ modal }, aheadMs);
    submit();
    // The whole dialog is compared, so a refusal may add its message but must not close the dialog
    // or change its text.
    expect(store.get().modal).toEqual({ ...modal, message });
  });

  test("a new message is sent with its time and without the composer's reply", () => {
    const { submit, sendChat } = setUp({ modal });
    submit();
    // `replyDraft` has to be null and not just missing, because `sendChat` would fill a missing
    // one from the composer.
    const expected = { mode: "schedule", scheduleAt: Date.now() + 60_000, text: "later", replyDraft: null };
    expect(sendChat.mock.calls).toMatchObject([[expected]]);
  });

  // The first column is the number of attempts made so far. After two, the time still moves but no
  // success is announced, so the status stays empty.
  test.each([
    [0, "Время отправки изменено"],
    // The lost socket may have carried it to the server.
    [2, ""],
  ])("a waiting message that was tried %i times moves to the new time, unless it has gone", (attempts, status) => {
    const moving = { ...modal, edit: { key: PEER_KEY, localId: "w" } };
    const outbox = { [PEER_KEY]: [outboxEntry("w", { attempts })] };
    // The line starts as "error" to show that a new time puts a failed message back to "queued".
    const app = setUp({ modal: moving, outbox, conversations: { [PEER_KEY]: [unsent("w", { status: "error" })] } });
    app.submit();
    const scheduleAt = Date.now() + 60_000;
    expect(app.store.get().outbox[PEER_KEY]).toMatchObject([{ scheduleAt, attempts }]);
    expect(app.store.get().status).toBe(status);
    expect(app.store.get().conversations[PEER_KEY]).toMatchObject([{ scheduleAt, status: "queued" }]);
    expect(app.drainOutbox).toHaveBeenCalledOnce();

    // Three ways for the message to be out of reach: no entry at all, one being sent and one
    // already sent.
    const taken = (["sending", "sent"] as const).map((status) => ({ [PEER_KEY]: [outboxEntry("w", { status })] }));
    for (const gone of [{}, ...taken]) {
      // The dialog is opened again for each round and the status emptied, so that a toast from the
      // round before cannot pass for a new one.
      app.store.set({ modal: moving, outbox: gone, status: "" });
      app.submit();
      // The dialog closes and the outbox is left exactly as it was.
      expect(app.store.get()).toMatchObject({ modal: null, outbox: gone, status: "Не найдено в очереди отправки" });
    }
  });

  test.each<[Partial<AppState>, string | null]>([
    [{ modal: { ...modal, target: GROUP } }, "Доступно только в личном чате"],
    [contact(true), "Контакт уже онлайн"],
    [contact(false), null],
  ])("waiting for the contact with %o is refused with %s", (state, message) => {
    // `state` is spread after `modal`, so the first case can replace the dialog with one for a
    // group.
    const { store, sendChat, sendScheduleWhenOnlineSubmit } = setUp({ modal, ...state });
    sendScheduleWhenOnlineSubmit();
    if (message) expect(store.get().modal).toMatchObject({ message });
    else expect(sendChat.mock.calls).toMatchObject([[{ mode: "when_online" }]]);
  });
});

describe("forwarding", () => {
  // The caption "secret" must not show up once captions are hidden. The preview is made from the
  // file name and reads as a photo, although the attachment's kind is "file".
  const photo = incoming(2, { text: "secret", attachment: { kind: "file", name: "a.jpg", size: 1 } });
  // Begins with a tab and has a word in brackets, so trimming the text or taking "[file]" for a
  // label would show.
  const table = "\t[file]\tsize\nJan\t1\t2";
  // The system message is selected along with the others, yet no test expects it to be forwarded.
  const messages = [incoming(1, { text: table }), incoming(3, { kind: "sys" }), photo];
  const SHOW_ALL = { comment: "", showSender: true, showCaption: true };

  // Selects the three messages and asks to forward them, which opens the dialog unless `state`
  // prevents it.
  function forwardSelection(state: Partial<AppState> = {}) {
    const options = dialogOptions(state);
    const chatSelection = { key: PEER_KEY, ids: ["id:1", "id:2", "id:3"] };
    options.store.set({ conversations: { [PEER_KEY]: messages }, chatSelection });
    const actions = createForwardActions({ ...options, prepareMembersChips: vi.fn() });
    actions.handleChatSelectionForward();
    return { ...options, ...actions };
  }

  test("each chat gets the comment and then the messages, once, and no composer is touched", () => {
    const { store, sendChat, sendForwardToTargets } = forwardSelection();
    // PEER is listed twice to show that a chat gets the messages once, and the comment has spaces
    // around it that must be trimmed.
    sendForwardToTargets([PEER, GROUP, PEER], { ...SHOW_ALL, comment: " look " });
    // What one chat should receive, in order: the comment as a message of its own without a
    // forward, then the two messages. `preserveComposer` on each keeps the open composer as it is.
    const toChat = (target: ChatTarget) =>
      [
        { text: "look", forwardDraft: null },
        { forwardDraft: { id: 1, from: PEER_ID } },
        { forwardDraft: { id: 2 } },
      ].map((message) => ({ ...message, target, preserveComposer: true }));
    expect(sendChat.mock.calls.flat()).toMatchObject([...toChat(PEER), ...toChat(GROUP)]);
    expect(store.get().modal).toBeNull();
  });

  test("a hidden sender and a hidden caption appear nowhere, and a text goes on as it was written", () => {
    const { sendChat, sendForwardToTargets } = forwardSelection();
    sendForwardToTargets([GROUP], { comment: "", showSender: false, showCaption: false });
    // With the sender hidden `from` is an empty text. The photo loses its caption but keeps its
    // preview, which is then what gets sent.
    expect(sendChat.mock.calls.map(([options]) => options?.forwardDraft)).toMatchObject([
      { from: "", text: table },
      { from: "", text: "", preview: "Фото: a.jpg" },
    ]);
  });

  test("the dialog stays when nothing could be sent, and does not open during an edit", () => {
    const refused = forwardSelection();
    // Acts like a real refusal, which sets a status and answers false. The dialog is expected to
    // stay open and show that status as its message.
    refused.sendChat.mockImplementation(() => {
      refused.store.set({ status: "Слишком длинное сообщение" });
      return false;
    });
    refused.sendForwardToTargets([GROUP], SHOW_ALL);
    expect(refused.store.get().modal).toMatchObject({ kind: "forward_select", message: "Слишком длинное сообщение" });

    // The edit is there before the forward is asked for, so the dialog never opens and the status
    // says why.
    const { store } = forwardSelection({ editing: { key: PEER_KEY, id: 1, prevDraft: "" } });
    expect(store.get()).toMatchObject({ modal: null, status: "Сначала завершите редактирование" });
  });
});
