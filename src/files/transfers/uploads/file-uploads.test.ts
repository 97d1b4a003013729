/*
 * Drives the upload feature from a chosen file to the receiver's receipt, under fake timers.
 * `setUp` joins the feature to a store and to a `send` that records each frame and answers
 * questions about files, while `tusServer` or a bare `stubFetch` plays the HTTP endpoint. A test
 * hands in the server's frames through `handleMessage`, changes the store to cut or restore the
 * connection, and moves the clock. It then looks mainly at the order of the recorded frames and at
 * the transfer's final state. Local ids are counted from ft-1 in each `setUp`, so a test can name
 * a file by the order of sending.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { sleep } from "../../../core/async/sleep";
import type { AppState } from "../../../core/model/app-state";
import type { ChatTarget } from "../../../core/model/chat-target";
import type { OutgoingFrame } from "../../../core/model/frames/gateway-message";
import { nowSeconds } from "../../../core/platform/clock";
import { detectDeviceCaps } from "../../../core/platform/device/device-caps";
import type { Store } from "../../../core/store";
import { KIB, MINUTE_MS } from "../../../core/units";
import { withHiddenMessages, withoutLines } from "../../../persistence/messages/local-removal";
import { upsertConversationMessage } from "../../../persistence/messages/merge-messages";
import { ONLINE, OUTAGE, signedInStore } from "../../../testing/app-store";
import { fakeDevice, USER_AGENTS } from "../../../testing/fakes/fake-device";
import { emptyResponse, type SeenRequest, stubFetch } from "../../../testing/fakes/fake-fetch";
import { setPageHidden } from "../../../testing/fakes/fake-tabs";
import { outgoing, PEER, PEER_ID, PEER_KEY, SELF_ID } from "../../../testing/messages";
import { copyChosenFiles } from "../../attach/chosen-files";
import { createFileTransferStateFeature } from "../transfer-state";
import { createFileUploadsFeature } from "./file-uploads";

/**
 * The most that one PATCH carries. The expected offsets below are built from it, so it has to
 * match the size that the uploader uses.
 */
const PIECE = 256 * KIB;
/**
 * An answer to an offer that has these fields sends the file over HTTP; without them it goes in
 * chunks over the socket.
 */
const OVER_HTTP = { upload_url: "https://h/up", upload_auth_token: "secret" };
const NOT_FOUND = { reason: "not_found" };
const ROOM = { id: "r", name: null, owner_id: PEER_ID, handle: null, description: null, rules: null };

/**
 * The pattern repeats every 251 bytes, which does not divide the piece size. Byte 262,144, the
 * first of the second piece, is 100 and not 0, so a piece cut at the wrong place shows.
 */
const contentOf = (size: number) => Uint8Array.from({ length: size }, (_, index) => index % 251);
const fileOf = (size: number, name = "a.bin") => new File([contentOf(size)], name);

// The clock is faked along with the timers, so `Date.now()` moves with them and minutes of waiting
// cost nothing.
beforeEach(() => void vi.useFakeTimers());

function setUp(state: Partial<AppState> = {}, fileUploadMaxConcurrency = 1) {
  // The peer has to be a friend, or `sendFile` would refuse the file for want of access.
  const store = signedInStore({ friends: [{ id: PEER_ID, online: true, unread: 0, last_seen_at: null }], ...state });
  const sent: OutgoingFrame[] = [];
  const socket = { bufferedAmount: 0 };
  const catchUp = vi.fn(async () => true);
  const disableFileHttp = vi.fn();
  const keepWhileHidden = vi.fn();
  const reportIncident = vi.fn(() => true);
  let lastId = 0;
  /** How the server answers each question about an upload, and by default that it has the file. */
  const answers: (object | null)[] = [];
  /** The files that it has, but still works on. */
  const unfinished = new Set<string>();
  const uploads = createFileUploadsFeature({
    ...createFileTransferStateFeature({ store, scheduleSaveFileTransfers() {} }),
    store,
    deviceCaps: detectDeviceCaps(),
    send(frame) {
      if (frame.type === "file_get") {
        const { file_id } = frame;
        // The default applies to undefined only. An empty queue therefore means "has the file",
        // while a queued null leaves the question without an answer.
        const [reply = { type: "file_url" }] = unfinished.has(file_id) ? [NOT_FOUND] : answers.splice(0, 1);
        // The reply arrives after `send` has returned, as it would from a network. A reply with
        // only a reason goes out as "file_error"; one with its own type replaces that.
        if (reply) queueMicrotask(() => uploads.handleMessage({ type: "file_error", file_id, ...reply }));
      }
      // The new length is at least 1, so each frame counts as written, whatever the store says of
      // the connection.
      return sent.push(frame) > 0;
    },
    getBufferedAmount: () => socket.bufferedAmount,
    catchUp,
    fileUploadMaxConcurrency,
    keepWhileHidden,
    // One call of `disableFileHttp` turns HTTP off for the rest of the test, as the feature would
    // find it in use.
    isFileHttpDisabled: () => disableFileHttp.mock.calls.length > 0,
    disableFileHttp,
    reportIncident,
    nextTransferId: () => `ft-${++lastId}`,
    markChatAutoScroll() {},
    onFileIdResolved() {},
    flushSaveFileTransfers() {},
  });
  // Accepts the first file by default; a test overrides single fields to refuse it, to add a
  // message id or to answer for another file.
  const answer = (fields = {}) =>
    uploads.handleMessage({ type: "file_offer_result", ok: true, local_id: "ft-1", file_id: "f", ...fields });

  return {
    store,
    sent,
    answers,
    unfinished,
    socket,
    catchUp,
    keepWhileHidden,
    uploads,
    disableFileHttp,
    reportIncident,
    answer,
    // Only the first "file_" is cut off, so "file_upload_complete" reads "upload_complete" and
    // "message_delete" stays whole.
    types: () => sent.map(({ type }) => type.replace("file_", "")),
    transfer: (id = "ft-1") => store.get().fileTransfers.find(({ localId }) => localId === id),
    chunks: () => sent.flatMap((frame) => (frame.type === "file_chunk" ? Buffer.from(frame.data, "base64") : [])),
    // Suits only the first file of a test, because the answer names ft-1 unless `fields` says
    // otherwise.
    async upload(size: number, fields = {}) {
      uploads.sendFile(fileOf(size), PEER);
      answer(fields);
      await settle();
    },
  };
}

/**
 * Lets 200 seconds pass together with the promises that hang on them. Timers due later than that
 * stay pending, so longer waits need a further step.
 */
const settle = () => vi.advanceTimersByTimeAsync(200_000);

/**
 * A tus endpoint that holds `stored` bytes at first; `interfere` may answer a PATCH in its place. Like any tus server, it
 * refuses a request that does not name the protocol's version, and need not say with a conflict where it stands.
 */
function tusServer(
  interfere: (request: SeenRequest, server: { stored: number }) => Response | undefined = () => undefined,
  stored = 0,
) {
  // An object and not a number, so that `interfere` can move the offset while a request is under
  // way.
  const server = { stored };
  const requests = stubFetch((request) => {
    if (request.headers["Tus-Resumable"] !== "1.0.0") return emptyResponse(412);
    // `interfere` sees a PATCH before any of it is stored. It may answer, throw like a broken
    // network, or change `stored` and return undefined to let the usual handling go on.
    const forced = request.method === "PATCH" ? interfere(request, server) : undefined;
    if (forced) return forced;
    // A request without a body only asks for the offset, so it cannot conflict; it adds 0 bytes
    // below and is told where the server stands.
    const conflict = request.body && Number(request.headers["Upload-Offset"]) !== server.stored;
    if (conflict) return emptyResponse(409);
    server.stored += request.body?.size ?? 0;
    return emptyResponse(204, { "Upload-Offset": String(server.stored) });
  });
  // Leaves out the questions about the offset, so the tests count only attempts to send data.
  const patches = () => requests.filter(({ method }) => method === "PATCH");
  return { patches, offsets: () => patches().map(({ headers }) => Number(headers["Upload-Offset"])) };
}

describe("offers", () => {
  test.each<[string, ChatTarget | null, number]>([
    ["Выберите адресата", null, 1],
    ["Нельзя отправить пустой файл", PEER, 0],
    ["Нет доступа к контакту: x", { kind: "dm", id: "x" }, 1],
    ["Вы не участник чата: x", { kind: "group", id: "x" }, 1],
    ["Вам запрещено писать в чате", { kind: "group", id: "r" }, 1],
    ["На доске писать может только владелец", { kind: "board", id: "r" }, 1],
  ])("a file is not taken: %s", (status, target, size) => {
    // The same room serves as a group in which this user is banned and as a board that belongs to
    // the peer.
    const { uploads, store, sent } = setUp({ groups: [{ ...ROOM, post_banned: [SELF_ID] }], boards: [ROOM] });
    expect(uploads.sendFile(fileOf(size), target)).toBe(false);
    expect([store.get().status, sent]).toEqual([status, []]);
  });

  test("a file goes from its chat line to the receiver's receipt, and then the next one is offered", async () => {
    const { uploads, store, sent, answer, transfer, types } = setUp();
    expect(uploads.sendFile(fileOf(3, "a #3.jpg"), PEER, "hi \n")).toBe(true);
    uploads.sendFile(fileOf(3), PEER);
    // The strict comparison also tells a missing key from an undefined one. The caption has lost
    // its trailing blank and line break, and the type comes from the name, as the file itself has
    // none.
    expect(sent).toStrictEqual([
      {
        type: "file_offer",
        transport: "http",
        local_id: "ft-1",
        name: "a #3.jpg",
        size: 3,
        mime: "image/jpeg",
        text: "hi",
        to: PEER_ID,
      },
    ]);

    // The server's answer may concern an offer that this tab never made; it must not move this
    // tab's file on.
    answer({ local_id: "ft-of-another-tab" });
    expect(transfer()?.status).toBe("offering");
    answer({ msg_id: 9 });
    expect(store.get().conversations[PEER_KEY]?.[0]).toMatchObject({ id: 9, attachment: { fileId: "f" } });
    expect(uploads.isUploadActive("f")).toBe(true);

    await settle();
    // With one slot, the second offer leaves only after the first file's completion. No "get"
    // follows a completion over a live socket.
    expect(types()).toEqual(["offer", "chunk", "upload_complete", "offer"]);
    // Nothing is known about the type of "a.bin", and then the key is left out instead of being
    // sent empty.
    expect(sent[3]).not.toHaveProperty("mime");
    uploads.handleMessage({ type: "file_accept_notice", file_id: "f", peer: PEER_ID });
    uploads.handleMessage({ type: "file_received", file_id: "f", peer: PEER_ID });
    expect(transfer()).toMatchObject({ status: "complete", acceptedBy: [PEER_ID], receivedBy: [PEER_ID] });
  });

  test("a Mac's letters that are two characters each arrive as one", () => {
    const { uploads, sent } = setUp();
    // Decomposed, "й" is a letter and a combining breve, so the 7 characters of the name become 8
    // on the way in.
    uploads.sendFile(fileOf(3, "Чай.txt".normalize("NFD")), PEER);
    expect(sent).toMatchObject([{ name: "Чай.txt" }]);
  });

  test("a file that a phone cannot read is not offered, and the next one goes", async () => {
    // Has to come before `setUp`, which reads the device's abilities once.
    fakeDevice({ userAgent: USER_AGENTS.android }, ["(pointer: coarse)"]);
    const { uploads, store, transfer, types } = setUp();
    // Both ways of reading the file fail, so the result does not depend on which one the copying
    // uses.
    const stream = () => new ReadableStream({ start: (reader) => reader.error(new Error("The cloud is away")) });
    const slice = () => ({ arrayBuffer: () => new Response(stream()).arrayBuffer() });
    const missing = Object.assign(fileOf(3), { stream, slice });
    copyChosenFiles([missing]);
    for (const file of [missing, fileOf(3)]) uploads.sendFile(file, PEER);
    expect(types()).toEqual([]);
    // No time passes, but the failed read is noticed, and that frees the turn for the second file.
    await vi.advanceTimersByTimeAsync(0);
    expect([transfer()?.error, types()]).toEqual(["Файл не читается", ["offer"]]);
    // The failure is remembered for this file: a second attempt is refused at once and not queued.
    expect([uploads.sendFile(missing, PEER), store.get().status]).toEqual([false, "Файл не читается"]);
  });

  test("a file that is slow to come from the cloud holds up only the later ones of its chat, until it is deleted", async () => {
    fakeDevice({ userAgent: USER_AGENTS.android }, ["(pointer: coarse)"]);
    const { uploads, store, sent, answer } = setUp({ groups: [ROOM] });
    // This stream neither yields nor closes, so the reading of the file stays pending for the
    // whole test.
    const slow = Object.assign(fileOf(3), { stream: () => new ReadableStream() });
    const files = [slow, fileOf(3)];
    copyChosenFiles(files);
    for (const file of files) uploads.sendFile(file, PEER);
    await vi.advanceTimersByTimeAsync(0);
    expect(sent).toEqual([]);
    uploads.sendFile(fileOf(3), { kind: "group", id: ROOM.id });
    // The group's offer has no answer yet when the connection goes, so it is made a second time.
    // That is why ft-3 appears twice below.
    for (const change of [OUTAGE, ONLINE]) store.set(change);
    answer({ local_id: "ft-3" });
    await settle();
    // Deletes the line of the slow file, after which ft-2 no longer has anything to wait for.
    store.set((state) => withoutLines(state, PEER_KEY, state.conversations[PEER_KEY]?.slice(0, 1) ?? []));
    const offers = sent.flatMap((frame) => (frame.type === "file_offer" ? frame.local_id : []));
    expect(offers).toEqual(["ft-3", "ft-3", "ft-2"]);
  });

  test("a refused offer's line gives way to the reason", async () => {
    const { store, upload, transfer } = setUp();
    // A file that is too large will be so next time as well, so its line is replaced by a system
    // line.
    await upload(3, { ok: false, reason: "file_too_large" });
    expect(store.get().conversations[PEER_KEY]).toMatchObject([
      { kind: "sys", text: "Файл не отправлен: слишком большой файл" },
    ]);
    expect(transfer()).toMatchObject({ status: "error", error: "слишком большой файл" });
  });

  test("after a refusal that may pass, the file's line stays, and tells the reason itself", async () => {
    const { store, upload, transfer } = setUp();
    await upload(3, { ok: false, reason: "too_many_offers" });
    expect(store.get().conversations[PEER_KEY]).toMatchObject([{ kind: "out", attachment: { localId: "ft-1" } }]);
    expect(transfer()).toMatchObject({ status: "error", error: "слишком много активных отправок" });
  });

  test("a message that the history has brought before the answer to the offer is there once", () => {
    const { uploads, store, answer } = setUp();
    uploads.sendFile(fileOf(3), PEER);
    // This row comes from the server and has no local id, so it can be matched with the tab's own
    // line only through message id 9.
    const row = outgoing(9, { attachment: { kind: "file", fileId: "f", name: "a.bin", size: 3 } });
    store.set((state) => upsertConversationMessage(state, PEER_KEY, row));
    answer({ msg_id: 9 });
    expect(store.get().conversations[PEER_KEY]).toMatchObject([{ id: 9, attachment: { localId: "ft-1" } }]);
  });

  test("two files go up at once, but the second is offered only when the first offer is answered", () => {
    const { uploads, answer, types } = setUp({}, 2);
    for (let count = 0; count < 2; count++) uploads.sendFile(fileOf(3), PEER);
    expect(types()).toEqual(["offer"]);
    // Two slots let the second file go while the first is still uploading, but there is one
    // unanswered offer at a time.
    answer();
    expect(types()).toEqual(["offer", "offer"]);
  });

  test("an offer without an answer fails alone, and counts again when the answer comes after all", async () => {
    const { uploads, answer, transfer, types } = setUp();
    for (let count = 0; count < 2; count++) uploads.sendFile(fileOf(3), PEER);
    // After a minute without an answer the first file fails and gives its turn to the second.
    await vi.advanceTimersByTimeAsync(MINUTE_MS);
    expect([transfer()?.error, types()]).toEqual(["upload_failed", ["offer", "offer"]]);
    // The late answer revives ft-1. Nobody answers for ft-2, so that one fails during the
    // settling.
    answer();
    await settle();
    expect([transfer()?.status, transfer("ft-2")?.error]).toEqual(["uploaded", "upload_failed"]);
  });

  test("waiting files do not outlive their user", async () => {
    const { uploads, store, types } = setUp();
    for (let count = 0; count < 3; count++) uploads.sendFile(fileOf(3), PEER);
    // The sign-out drops the two waiting files; otherwise they would be offered in the name of the
    // next user.
    store.set({ authed: false, selfId: null });
    store.set({ authed: true, selfId: "300" });
    await settle();
    expect(types()).toEqual(["offer"]);
  });
});

describe("an offer lost with the connection", () => {
  // Down and up again with no time between, so only the state changes themselves can trigger a
  // reaction.
  const cut = (store: Store) => void [OUTAGE, ONLINE].forEach((change) => void store.set(change));

  test("is made again at once, before later ones, and deletes nothing that looks like its message", async () => {
    const { uploads, store, sent, answer, transfer } = setUp();
    for (let count = 0; count < 2; count++) uploads.sendFile(fileOf(3), PEER);
    store.set(OUTAGE);
    expect(transfer()?.status).toBe("offering");
    const file = { kind: "file", fileId: "f6", name: "a.bin", size: 3 } as const;
    // Same name, size, empty caption and present time as the lost offer's message. Likeness alone
    // must not make the client take this row for its own and delete it.
    const row = outgoing(6, { ts: nowSeconds(), text: "", attachment: file });
    store.set((state) => upsertConversationMessage(state, PEER_KEY, row));
    store.set(ONLINE);
    // Only ft-1 is offered again; ft-2 still waits, which keeps the files in the order of sending.
    expect(sent.slice(1)).toMatchObject([{ type: "file_offer", local_id: "ft-1" }]);
    answer();
    await settle();
    expect(transfer()?.status).toBe("uploaded");
    expect(sent.filter(({ type }) => type === "message_delete")).toEqual([]);
  });

  test("fails in the end if each one breaks the connection", () => {
    const { uploads, store, sent, transfer } = setUp();
    for (let count = 0; count < 2; count++) uploads.sendFile(fileOf(3), PEER);
    // Each file gets its first offer and four repeats. The fifth cut fails ft-1 and brings ft-2,
    // the tenth fails ft-2, and the eleventh shows that nothing more is sent.
    for (let count = 0; count < 11; count++) cut(store);
    const offers = sent.flatMap((frame) => (frame.type === "file_offer" ? frame.local_id : []));
    expect(offers).toEqual([...Array(5).fill("ft-1"), ...Array(5).fill("ft-2")]);
    expect([transfer()?.error, transfer("ft-2")?.error]).toEqual(["upload_failed", "upload_failed"]);
  });

  test("is not made again for a file that the user has deleted meanwhile", () => {
    const { uploads, store, types } = setUp();
    uploads.sendFile(fileOf(3), PEER);
    store.set((state) => withoutLines(state, PEER_KEY, state.conversations[PEER_KEY] ?? []));
    cut(store);
    expect(types()).toEqual(["offer"]);
  });

  test("counts as lost, not as refused, if the connection proves to be dead, and holds up no later one", async () => {
    const { uploads, store, catchUp, transfer, types } = setUp();
    for (let count = 0; count < 2; count++) uploads.sendFile(fileOf(3), PEER);
    // Twelve seconds after being asked, the check of the connection says that it carries no
    // answers. Silence then proves nothing about the offer.
    catchUp.mockImplementation(() => sleep(12_000).then(() => false));
    await vi.advanceTimersByTimeAsync(50_000);
    expect(types()).toEqual(["offer", "offer"]);
    cut(store);
    await vi.advanceTimersByTimeAsync(20_000);
    // Neither file has failed, although ft-1 has been without an answer for 70 seconds. One offer
    // has been repeated after the cut, and the other waits its turn.
    expect([transfer()?.status, transfer("ft-2")?.status, types()]).toEqual([
      "offering",
      "offering",
      ["offer", "offer", "offer"],
    ]);
  });
});

test("a file goes no further once its message is deleted, whether it waits or is on its way", async () => {
  const { store, uploads, upload, types } = setUp();
  const { offsets } = tusServer(() => {
    uploads.sendFile(fileOf(3), PEER);
    // The waiting file loses its chat line, and the one on its way loses its record, being the one
    // with a server id. Either loss has to end the file.
    store.set((state) => withoutLines(state, PEER_KEY, state.conversations[PEER_KEY]?.slice(1) ?? []));
    store.set({ fileTransfers: store.get().fileTransfers.filter(({ id }) => !id) });
    return undefined;
  });
  await upload(2 * PIECE, OVER_HTTP);
  // The single offset shows that the second piece was never sent, and no completion follows.
  expect([offsets(), types(), store.get().fileTransfers]).toEqual([[0], ["offer"], []]);
});

test.each<[string, (state: AppState) => AppState]>([
  ["here", (state) => withoutLines(state, PEER_KEY, state.conversations[PEER_KEY]?.slice(0, 1) ?? [])],
  ["in another tab", (state) => withHiddenMessages(state, ["ft-1"])],
])("a file deleted %s before its offer is answered stays deleted, and the next one is offered", (_, remove) => {
  const { store, uploads, answer, types } = setUp();
  for (let count = 0; count < 2; count++) uploads.sendFile(fileOf(3), PEER);
  store.set(remove);
  expect(store.get().conversations[PEER_KEY]).toMatchObject([{ attachment: { localId: "ft-2" } }]);
  // The server has made message 9 of an offer whose line is gone here, so the client has to delete
  // that message itself.
  answer({ msg_id: 9 });
  // What the server has made of the offer stays with nobody.
  expect(types()).toEqual(["offer", "message_delete", "offer"]);
});

test("a second try that is answered before the first one keeps its message, and the first one's is deleted", async () => {
  const { store, sent, uploads, answer, transfer } = setUp();
  uploads.sendFile(fileOf(3), PEER);
  // Lets the first offer run out, so that the second file is offered while the first answer is
  // still to come.
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  store.set((state) => withoutLines(state, PEER_KEY, state.conversations[PEER_KEY] ?? []));
  uploads.sendFile(fileOf(3), PEER);
  answer({ local_id: "ft-2", file_id: "f2", msg_id: 10 });
  // Message 9 belongs to the first, deleted line. Matching by name and size would confuse it with
  // message 10, hence the check that only 9 is deleted.
  answer({ msg_id: 9 });
  await settle();
  expect(sent.filter(({ type }) => type === "message_delete")).toEqual([{ type: "message_delete", id: 9 }]);
  expect([store.get().conversations[PEER_KEY], transfer("ft-2")?.status]).toMatchObject([[{ id: 10 }], "uploaded"]);
});

describe("over the socket", () => {
  test("chunks wait for the socket's buffer and carry the file in order", async () => {
    const { socket, sent, upload, chunks, transfer } = setUp();
    socket.bufferedAmount = 1024 * KIB;
    // One byte more than 64 KiB, which takes two chunks, and the last one carries a single byte.
    await upload(65_537);
    // Even 200 seconds with a full buffer send nothing, and they do not fail the upload either.
    expect(chunks()).toEqual([]);
    socket.bufferedAmount = 0;
    await settle();
    expect(sent.slice(1, 4)).toMatchObject([{ seq: 0 }, { seq: 1 }, { type: "file_upload_complete" }]);
    expect(Buffer.concat(chunks()).equals(contentOf(65_537))).toBe(true);
    expect(transfer()?.status).toBe("uploaded");
  });

  test("even a brief loss of the connection fails the upload", async () => {
    const { store, uploads, answer, transfer, types } = setUp();
    uploads.sendFile(fileOf(3), PEER);
    answer();
    // Unlike an offer, a socket upload is not taken up again: what has reached the server over the
    // old connection is unknown.
    store.set(OUTAGE);
    store.set(ONLINE);
    await settle();
    expect([transfer()?.error, types()]).toEqual(["upload_failed", ["offer"]]);
  });

  test("the server is asked for the file only if the connection is lost before an answer from behind it", async () => {
    const { answers, store, uploads, answer, transfer, types, catchUp } = setUp();
    // The check never succeeds, so the completion stays unconfirmed and the loss of the connection
    // 50 seconds later raises the question.
    catchUp.mockImplementation(() => sleep(12_000).then(() => false));
    answers.push({ type: "file_download_begin" });
    uploads.sendFile(fileOf(3), PEER);
    answer();
    await vi.advanceTimersByTimeAsync(50_000);
    store.set(OUTAGE);
    store.set(ONLINE);
    await settle();
    expect([transfer()?.status, types()]).toEqual(["uploaded", ["offer", "chunk", "upload_complete", "get"]]);
  });
});

describe("over HTTP", () => {
  test("the upload starts where the server stands and follows it after a lost piece or a conflict", async () => {
    const { offsets, patches } = tusServer((_, server) => {
      // The running request is already in the list, so 1 means the first PATCH. It stores 100
      // bytes and then breaks, and the client has to ask how far it came.
      if (patches().length === 1) {
        server.stored += 100;
        throw new TypeError("Failed to fetch");
      }
      // The server jumps ahead just before the third PATCH, which was cut for 2 * PIECE + 100 and
      // so meets a conflict.
      if (patches().length === 3) server.stored = 3 * PIECE;
      return undefined;
    }, PIECE);
    const { upload, types, store } = setUp();
    await upload(4 * PIECE, OVER_HTTP);

    expect(offsets()).toEqual([PIECE, PIECE + 100, 2 * PIECE + 100, 3 * PIECE]);
    expect(patches()[1]?.headers).toMatchObject({ Authorization: "Bearer secret" });
    // Checks the data and not just the header: byte 262,244 of the file is 200.
    expect(new Uint8Array((await patches()[1]?.body?.arrayBuffer()) ?? [])[0]).toBe((PIECE + 100) % 251);
    expect([types(), store.get().status]).toEqual([["offer", "upload_complete", "get"], "Файл загружен: a.bin"]);
  });

  // A 405 is final at the first try, the others get five. The last two rows name an offset that
  // brings no progress: a conflict at the very offset that was sent, and a success that claims 0.
  test.each([
    ["upload_http_405", 1, 405, {}],
    ["upload_http_500", 5, 500, {}],
    ["upload_offset_conflict", 5, 409, {}],
    ["upload_offset_conflict", 5, 409, { "Upload-Offset": String(PIECE) }],
    ["upload_offset_conflict", 5, 204, { "Upload-Offset": "0" }],
  ])("after %s (%i tries answered %i) the socket carries the rest", async (reason, tries, status, headers) => {
    const { patches } = tusServer(() => emptyResponse(status, headers), PIECE);
    const { upload, chunks, disableFileHttp, transfer } = setUp();
    await upload(PIECE + 10, OVER_HTTP);
    expect([patches().length, disableFileHttp.mock.calls, transfer()?.status]).toEqual([tries, [[reason]], "uploaded"]);
    // The server already holds the first piece, so the socket must carry the last 10 bytes and not
    // the whole file.
    expect(Buffer.concat(chunks()).equals(contentOf(PIECE + 10).subarray(PIECE))).toBe(true);
  });

  test("a piece that gets through bit by bit is not given up", async () => {
    const { patches } = tusServer((_, server) => {
      // Nine failures are more than the five tries of the other tests, but each one has moved the
      // offset by 100 bytes, and progress earns new tries.
      if (patches().length > 9) return undefined;
      server.stored += 100;
      throw new TypeError("Failed to fetch");
    });
    const { upload, transfer } = setUp();
    await upload(PIECE, OVER_HTTP);
    expect(transfer()?.status).toBe("uploaded");
  });

  test("a server that loses again what it has stored is not tried for ever", async () => {
    const { patches } = tusServer((_, server) => {
      // The first PATCH gains 100 bytes, and the five after it never get beyond that, which makes
      // six. A mere change of the offset must not count as progress.
      server.stored = server.stored ? 0 : 100;
      throw new TypeError("Failed to fetch");
    });
    const { upload, transfer } = setUp();
    await upload(PIECE, OVER_HTTP);
    expect([patches().length, transfer()?.status]).toEqual([6, "error"]);
  });

  test("a server that keeps forgetting what it has stored is not tried without a pause, nor for ever", async () => {
    const { patches, offsets } = tusServer((_, server) => {
      // The second piece finds the server back at 0 and conflicts, so each round sends offsets 0
      // and PIECE again.
      if (server.stored === PIECE) server.stored = 0;
      // Ends an endless loop with a plain refusal, so that the test would fail instead of hanging.
      return patches().length > 50 ? emptyResponse(413) : undefined;
    });
    const { upload, chunks, transfer } = setUp();
    await upload(PIECE + 10, OVER_HTTP);
    expect(offsets()).toEqual(Array(5).fill([0, PIECE]).flat());
    // Since the server has forgotten the first piece as well, the socket carries all of the bytes.
    expect([Buffer.concat(chunks()).length, transfer()?.status]).toEqual([PIECE + 10, "uploaded"]);
  });

  test("pieces that are stored although a proxy answers 502 for 20 seconds are not sent again", async () => {
    const { upload, types, transfer } = setUp();
    const server = { stored: 0 };
    const restartedAt = Date.now() + 20_000;
    stubFetch(({ body, headers }, index) => {
      if (body && Number(headers["Upload-Offset"]) !== server.stored) return emptyResponse(409);
      // The piece is stored before the 502 goes out. The client can learn this only by asking for
      // the offset; sending again from the old one meets the conflict above.
      server.stored += body?.size ?? 0;
      if (index > 0 && Date.now() < restartedAt) return emptyResponse(502);
      return emptyResponse(204, { "Upload-Offset": String(server.stored) });
    });
    await upload(2 * PIECE, OVER_HTTP);
    expect([types(), transfer()?.status]).toEqual([["offer", "upload_complete", "get"], "uploaded"]);
  });

  // The numbers are the seconds of Retry-After and the seconds until the service is back. The
  // first returns after 30 seconds; the second stays away for two hours, so the file moves to the
  // socket.
  test.each([
    ["gets half a minute, and HTTP stays on", 10, 30, ["offer", "upload_complete", "get"], 0],
    ["gets no more than a minute, since there is the socket", 60, 7200, ["offer", "chunk", "upload_complete"], 1],
  ])("a file service that asks for time as a file begins %s", async (_, seconds, absence, frames, switches) => {
    const { upload, types, disableFileHttp } = setUp();
    const openAt = Date.now() + absence * 1000;
    stubFetch(({ body }) => {
      if (Date.now() < openAt) return emptyResponse(503, { "Retry-After": String(seconds) });
      // The file fits in one piece, so the size of the body is also the new offset, and a question
      // without a body is told 0.
      return emptyResponse(204, { "Upload-Offset": String(body?.size ?? 0) });
    });
    await upload(10, OVER_HTTP);
    expect([types(), disableFileHttp.mock.calls.length]).toEqual([frames, switches]);
  });

  // What counts is whether HTTP has ever answered well. After a 204 a piece may have been stored,
  // and the socket cannot know where to go on; after a 500 or 404 from the start it can begin at
  // byte 0.
  test.each([
    ["does not go on where a piece was lost", 204, true, ["offer"], "upload_http_500"],
    ["does not go on where a piece may be stored", 204, false, ["offer"], "upload_http_500"],
    ["takes all of the file if HTTP never worked", 500, false, ["offer", "chunk", "upload_complete"], null],
    ["takes all of it if HTTP knows no files", 404, false, ["offer", "chunk", "upload_complete"], null],
  ])("with no word from the server, the socket %s", async (_, firstStatus, isLost, frames, error) => {
    stubFetch(({ body }, index) => {
      if (isLost && index === 1) throw new TypeError("Failed to fetch");
      // The 404 row refuses the questions about the offset too, while a PATCH there gets a 500.
      return emptyResponse(index === 0 || (firstStatus === 404 && !body) ? firstStatus : 500);
    });
    const { upload, types, transfer } = setUp();
    await upload(10, OVER_HTTP);
    expect([types(), transfer()?.error]).toEqual([frames, error]);
  });

  // Neither status is a server error or among the codes for which `isRetryableUploadError` answers
  // true, and no chunk goes over the socket.
  test.each([413, 429])("five answers of %i end in a reported error", async (status) => {
    const { patches } = tusServer(() => emptyResponse(status));
    const { upload, types, store, reportIncident } = setUp();
    await upload(10, OVER_HTTP);
    const reason = `upload_http_${status}`;
    expect([patches().length, types(), store.get().status]).toEqual([
      5,
      ["offer"],
      `Ошибка загрузки: a.bin (${reason})`,
    ]);
    expect(reportIncident).toHaveBeenCalledWith("file_upload_failed", expect.objectContaining({ file_id: "f" }), {
      key: `file_upload_failed:f:${reason}`,
      dedupeMs: 60_000,
    });
  });

  test.each([
    [SELF_ID, ["offer", "upload_complete", "get"]],
    ["300", ["offer"]],
  ])("an upload finished offline is completed only by its own user (%s)", async (selfId, frames) => {
    const { store, upload, types, transfer, uploads } = setUp();
    // Returns undefined, so the last piece is stored, but the user is signed out by the time the
    // completion is to be sent.
    tusServer(() => void store.set({ conn: "disconnected", authed: false }));
    await upload(10, OVER_HTTP);
    // The record stops at 99: all bytes are there, but the server has not been told so.
    expect([types(), transfer()]).toMatchObject([["offer"], { status: "uploading", progress: 99 }]);
    store.set({ conn: "connected", authed: true, selfId });
    await settle();
    // For another user the completion is never sent, and the upload is given up instead of staying
    // active.
    expect([types(), uploads.isUploadActive("f")]).toEqual([frames, false]);
  });

  test("a server that never answers does not hold up the next file for ever", async () => {
    stubFetch(() => new Promise(() => {}));
    const { uploads, upload, types, transfer } = setUp();
    await upload(10, OVER_HTTP);
    uploads.sendFile(fileOf(10), PEER);
    // The first request has no end of its own, so only the client's own limit can free the slot
    // for the second file.
    await vi.advanceTimersByTimeAsync(15 * MINUTE_MS);
    expect([transfer()?.status, types()]).toEqual(["error", ["offer", "offer"]]);
  });

  test("a server that works on its files one by one holds up no upload, and may refuse a file late", async () => {
    tusServer();
    const { store, uploads, unfinished, answer, types } = setUp();
    const fileIds = ["f1", "f2", "f3", "f4", "f5"];
    for (const fileId of fileIds) {
      // Questions about this file are answered "not found" until it is taken out of the set again.
      unfinished.add(fileId);
      uploads.sendFile(fileOf(10), PEER);
    }
    for (const [index, file_id] of fileIds.entries()) {
      answer({ ...OVER_HTTP, local_id: `ft-${index + 1}`, file_id });
      // With one slot, the next offer exists only once the previous file's bytes are through, and
      // 100 ms must be enough for that.
      await vi.advanceTimersByTimeAsync(100);
    }
    expect(types().filter((type) => type === "upload_complete")).toHaveLength(5);

    // The refusal comes long after the slot was given on, and it must still reach the record of
    // f1.
    uploads.handleMessage({ type: "file_error", file_id: "f1", reason: "size_mismatch" });
    for (const fileId of fileIds) {
      // The files are finished 50 seconds apart, so f5 is "not found" for over four minutes and
      // must not fail for it.
      await vi.advanceTimersByTimeAsync(50_000);
      unfinished.delete(fileId);
    }
    await settle();
    const ends = store.get().fileTransfers.map(({ error, status }) => error ?? status);
    // The newest transfer comes first in the list, so the refused f1 is at the end.
    expect(ends).toEqual(["uploaded", "uploaded", "uploaded", "uploaded", "size_mismatch"]);
  });

  test("a refused upload stops, and its error stands", async () => {
    const { uploads, upload, types, store, transfer } = setUp();
    const refusal = { type: "file_error", file_id: "f", reason: "blocked", peer: PEER_ID };
    // The refusal arrives over the socket while the first PATCH is running. That PATCH still
    // succeeds, but no second one may follow.
    const { offsets } = tusServer(() => void uploads.handleMessage(refusal));
    await upload(2 * PIECE, OVER_HTTP);
    expect([offsets(), types(), transfer()?.error]).toEqual([[0], ["offer"], `blocked (${PEER_ID})`]);
    expect(store.get().status).toBe("Ошибка файла: blocked (200-000-002)");
  });

  test.each([
    ["comes back later than the network, as on a network drive, arrives", 9000, "uploaded"],
    ["has changed fails", Infinity, "Файл не читается"],
  ])("a file that %s", async (_, awayMs, end) => {
    const backAt = Date.now() + awayMs;
    tusServer(() => {
      if (Date.now() < backAt) throw new TypeError("Failed to fetch");
      return undefined;
    });
    const { uploads, answer, transfer } = setUp();
    const file = fileOf(10);
    uploads.sendFile(file, PEER);
    const unreadable = { slice: () => unreadable, arrayBuffer: () => Promise.reject(new Error("Not found")) };
    // The file is changed only after `sendFile` has taken it. Until `backAt` each slice fails to
    // read; with Infinity that never ends, and the reading error is reported, not an HTTP one.
    Object.assign(file, { slice: () => (Date.now() < backAt ? unreadable : new Blob([contentOf(10)])) });
    answer(OVER_HTTP);
    await settle();
    expect(transfer()?.error ?? transfer()?.status).toBe(end);
  });

  test("30 seconds without a network delay an upload, and HTTP stays on", async () => {
    const { store, upload, transfer, disableFileHttp } = setUp();
    const { patches } = tusServer(() => {
      // The endpoint can be reached only while the store is connected, so HTTP and socket fail
      // together, as without a network.
      if (store.get().conn === "connected") return undefined;
      throw new TypeError("Failed to fetch");
    });
    store.once(
      () => patches().length === 1,
      () => store.set(OUTAGE),
    );
    setTimeout(() => store.set(ONLINE), 30_000);
    await upload(2 * PIECE, OVER_HTTP);
    // Failures while the whole connection is away say nothing against the HTTP endpoint, so it is
    // not switched off.
    expect([transfer()?.status, disableFileHttp.mock.calls]).toEqual(["uploaded", []]);
  });
});

test("a hidden page keeps the connection for its files until they have arrived, or can't for now", async () => {
  const { store, uploads, answer, keepWhileHidden } = setUp();
  // Each round is one failed attempt to connect.
  const lookForServer = (times: number) => {
    for (; times > 0; times--) for (const conn of ["connecting", "disconnected"] as const) store.set({ conn });
  };
  tusServer();
  uploads.sendFile(fileOf(10), PEER);
  answer(OVER_HTTP);
  expect(keepWhileHidden).toHaveBeenLastCalledWith(true);
  store.set(OUTAGE);
  // Ten failures on a visible page do not count against the limit, as the nine on the hidden page
  // show next.
  lookForServer(10);
  setPageHidden(true);
  lookForServer(9);
  expect(keepWhileHidden).toHaveBeenLastCalledWith(true);
  // The tenth failure on a hidden page ends the keeping; a restored session starts it again.
  lookForServer(1);
  expect(keepWhileHidden).toHaveBeenLastCalledWith(false);
  store.set(ONLINE);
  expect(keepWhileHidden).toHaveBeenLastCalledWith(true);
  store.set(OUTAGE);
  for (let times = 10; times > 0; times--)
    for (const conn of ["connecting", "connected", "disconnected"] as const) store.set({ conn });
  expect(keepWhileHidden, "the server drops each connection at once").toHaveBeenLastCalledWith(false);
  store.set(ONLINE);
  store.set(OUTAGE);
  store.set({ conn: "connected", authMode: "login" });
  expect(keepWhileHidden, "the session has ended").toHaveBeenLastCalledWith(false);
  store.set(ONLINE);
  await settle();
  // This time the connection holds, the file arrives, and there is nothing left to keep it for.
  expect(keepWhileHidden).toHaveBeenLastCalledWith(false);
});

describe("the completion", () => {
  const BUSY = { reason: "rate_limited" };

  // The columns are the replies to successive questions, the frames expected after the completion,
  // and the error. Once the replies run out, the server has the file, so nine busy replies make
  // ten questions. "Not found" is borne for seven questions only, while being busy does not use up
  // that patience.
  test.each<[string, (object | null)[], string[], string | undefined]>([
    ["is said once to a server that is busy with the file", [NOT_FOUND, NOT_FOUND], ["get", "get", "get"], undefined],
    ["is asked about again when no answer comes", [null], ["get", "get"], undefined],
    ["is believed of a server that never answers", [null, null], ["get", "get"], undefined],
    ["is proven by a server that sends the file back", [{ type: "file_download_begin" }], ["get"], undefined],
    ["is asked about for as long as the server is busy", Array(9).fill(BUSY), Array(10).fill("get"), undefined],
    ["that brings out a hole fails the upload", [{ reason: "size_mismatch" }], ["get"], "size_mismatch"],
    ["of a file that never appears fails the upload", Array(9).fill(NOT_FOUND), Array(7).fill("get"), "upload_failed"],
  ])("%s", async (_, replies, questions, error) => {
    tusServer();
    const { answers, upload, types, transfer } = setUp();
    answers.push(...replies);
    await upload(10, OVER_HTTP);
    expect(types()).toEqual(["offer", "upload_complete", ...questions]);
    expect([transfer()?.status, transfer()?.error ?? undefined]).toEqual([error ? "error" : "uploaded", error]);
  });

  test("is proven by a receiver who has the file", async () => {
    tusServer();
    const { answers, uploads, upload, transfer } = setUp();
    answers.push(...Array(9).fill(NOT_FOUND));
    // A receipt settles the matter after a second, although the server would go on answering "not
    // found".
    setTimeout(() => uploads.handleMessage({ type: "file_received", file_id: "f", peer: PEER_ID }), 1000);
    await upload(10, OVER_HTTP);
    expect(transfer()).toMatchObject({ status: "uploaded", receivedBy: [PEER_ID] });
  });

  // The first reply belongs to the question before the cut, the others to those after it. A "not
  // found" before the cut proves that the server was answering behind the completion, so the last
  // row does not repeat it; the first row had no such answer and does.
  test.each([
    [
      "is repeated once if the server does not have the file",
      [null, NOT_FOUND, NOT_FOUND],
      ["get", "upload_complete", "get", "get"],
    ],
    ["is not repeated if it has", [null], ["get"]],
    ["is not repeated if it was answered before", [NOT_FOUND, null, NOT_FOUND], ["get", "get", "get"]],
  ])("lost with the connection %s", async (_, replies, frames) => {
    tusServer();
    const { answers, store, upload, types, transfer } = setUp();
    answers.push(...replies);
    // The cut falls after the first question and its reply, and lasts 55 seconds.
    setTimeout(() => store.set(OUTAGE), 5000);
    setTimeout(() => store.set(ONLINE), 60_000);
    await upload(10, OVER_HTTP);
    expect(types()).toEqual(["offer", "upload_complete", "get", ...frames]);
    expect(transfer()?.status).toBe("uploaded");
  });
});
