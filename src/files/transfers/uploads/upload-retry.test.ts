/*
 * Checks the second try of an own file after a failed, refused or interrupted upload, by the
 * frames that go out and by what is left in the store and the cache. sentFile and refusedFile
 * bring a runtime to the state before the retry, and the tests play the server through receive. A
 * retry that asks the server waits for the answer, so such a test starts it, settles to let the
 * question out, delivers the answer and only then awaits the promise. The last table covers the
 * question that a sign-in asks without any click.
 */
import { expect, test } from "vitest";
import type { AppState } from "../../../core/model/app-state";
import type { FileTransfer } from "../../../core/model/files";
import { MIB, MINUTE_MS } from "../../../core/units";
import { withoutLines } from "../../../persistence/messages/local-removal";
import { ONLINE, OUTAGE } from "../../../testing/app-store";
import { fileRuntime, settle } from "../../../testing/file-runtime";
import { PEER, PEER_ID, PEER_KEY } from "../../../testing/messages";

const FRIEND = { id: PEER_ID, online: true, unread: 0, last_seen_at: null };

/** An own file with the server id "f1" in the open chat, whose record then takes these fields. */
async function sentFile(failure: Partial<FileTransfer>) {
  const app = fileRuntime({ selected: PEER, friends: [FRIEND] });
  const { files, store, sent, receive } = app;
  files.fileUploadsFeature.sendFile(new File(["abc"], "a.zip"), PEER, "подпись");
  receive("file_offer_result", { ok: true, msg_id: 7, local_id: store.get().fileTransfers[0]?.localId });
  await settle();
  // The offer was accepted, so the failure has to be written into the store by hand. The case's
  // own fields are spread last and win.
  store.set({ fileTransfers: store.get().fileTransfers.map((record) => ({ ...record, status: "error", ...failure })) });
  // Emptied in place, since the returned app shares this array. The first offer must not count
  // among the frames of the retry.
  sent.length = 0;
  const localId = app.record()?.localId ?? "";
  return { ...app, retry: () => files.retryOwnFile(localId) };
}

const NOT_FOUND = { type: "file_error", reason: "not_found" };
const DELETION = { type: "message_delete", id: 7 };
const OFFER = { type: "file_offer", name: "a.zip", size: 3, text: "подпись", to: PEER_ID };

// The old message is deleted only if the file can't arrive any more. With "not_found", progress 50
// means that the server never got all of it, so 7 is deleted; progress 100 with "upload_failed"
// leaves doubt, so 7 stays beside the new offer. With 100 and "size_mismatch" the refusal settles
// it, and 7 goes.
test.each<[string, Partial<FileTransfer>, { type: string; reason?: string }, object[]]>([
  ["is replaced by one new offer", { progress: 50 }, NOT_FOUND, [DELETION, OFFER]],
  ["stays if the server may still be working on the file", { progress: 100 }, NOT_FOUND, [OFFER]],
  [
    "is replaced if the server has refused the file",
    { progress: 100, error: "size_mismatch" },
    NOT_FOUND,
    [DELETION, OFFER],
  ],
  ["stays, and nothing is sent, if the server has the file", { progress: 50 }, { type: "file_url" }, []],
])("after two clicks on a failed upload, its message %s", async (_, failure, { type, ...fields }, frames) => {
  const { retry, receive, sent, store } = await sentFile({ error: "upload_failed", ...failure });
  // Both clicks find the failed record and begin to read the file. The first to go on sets the
  // record to "uploading" before it waits for the server, so the second finds no failed record and
  // gives up.
  const retries = [retry(), retry()];
  await settle();
  // The splice also empties the list, so that the later check sees only what followed the answer.
  expect(sent.splice(0)).toMatchObject([{ type: "file_get", file_id: "f1" }]);
  receive(type, fields);
  await Promise.all(retries);
  expect(sent).toMatchObject(frames);
  // Compares by identity, which works because the table's rows hold this very object.
  const isSpared = !frames.includes(DELETION);
  // A new offer adds a line without a server id. Progress 100 thus ends with two lines, 7 and the
  // new one, and a stored file with 7 alone.
  const lines = [...(isSpared ? [{ id: 7 }] : []), ...(frames.length > 0 ? [{ id: null, text: "подпись" }] : [])];
  expect(store.get().conversations[PEER_KEY]).toMatchObject(lines);
  expect(store.get().fileTransfers).toMatchObject([{ status: frames.length > 0 ? "offering" : "uploaded" }]);
});

test("a file that is deleted while the server is asked for it is not sent again, though the history shows it", async () => {
  const { retry, receive, sent, store } = await sentFile({ error: "upload_failed" });
  const retried = retry();
  await settle();
  // Only the record goes and the line stays in the conversation, so it is the second look for a
  // failed record, after the answer, that must stop the sending.
  store.set({ fileTransfers: [] });
  receive(NOT_FOUND.type, NOT_FOUND);
  await retried;
  expect(sent).toMatchObject([{ type: "file_get" }]);
});

test("a server's placeholder for the missing caption does not become the caption", async () => {
  const { retry, receive, sent, store } = await sentFile({ error: "upload_failed" });
  const [line] = store.get().conversations[PEER_KEY] ?? [];
  // Puts the placeholder where the retry takes the caption from: the text of the old line.
  if (line) store.set({ conversations: { [PEER_KEY]: [{ ...line, text: "[file] a.zip" }] } });
  const retried = retry();
  await settle();
  receive(NOT_FOUND.type, NOT_FOUND);
  await retried;
  expect(sent.at(-1)).not.toHaveProperty("text");
});

test("the line of an attempt that the server never had goes from the other tabs too", async () => {
  const { files, sent, store } = fileRuntime({ selected: PEER, friends: [FRIEND] });
  files.fileUploadsFeature.sendFile(new File(["abc"], "a.zip"), PEER);
  // No answer to the offer comes in this minute, so the attempt fails without a server id.
  await settle(MINUTE_MS);
  const localId = store.get().fileTransfers[0]?.localId ?? "";
  await files.retryOwnFile(localId);
  // Without ids there is nothing to ask for and no message to delete, hence two offers and no
  // other frame.
  expect(sent).toMatchObject([{ type: "file_offer" }, { type: "file_offer" }]);
  // No deletion by the server will reach the other tabs, so the line is hidden by its local id
  // instead.
  expect(store.get().hiddenMessages).toEqual([localId]);
});

/** An own file in the open chat that the server has refused for now. */
async function refusedFile() {
  const app = fileRuntime({ selected: PEER, friends: [FRIEND] });
  const { files, store, receive } = app;
  files.fileUploadsFeature.sendFile(new File(["abc"], "a.zip"), PEER);
  const [{ localId } = { localId: "" }] = store.get().fileTransfers;
  receive("file_offer_result", { ok: false, reason: "too_many_offers", local_id: localId });
  await settle();
  return app;
}

test.each<[string, (app: ReturnType<typeof fileRuntime>) => void, number]>([
  [
    "goes when the user deletes its line",
    ({ store }) => store.set((state) => withoutLines(state, PEER_KEY, state.conversations[PEER_KEY] ?? [])),
    0,
  ],
  [
    "stays for the line of another tab when this one clears its list",
    ({ store, files }) => {
      store.set({ conversations: { [PEER_KEY]: [] } });
      files.fileOffers.clearCompleted();
    },
    1,
  ],
])("the device's copy of a refused file %s", async (_, remove, copies) => {
  const app = await refusedFile();
  const { store, cache } = app;
  // Makes sure that there was a copy at all, or a count of 0 at the end would prove nothing.
  expect(cache.size).toBe(1);
  remove(app);
  await settle();
  expect([store.get().fileTransfers, cache.size]).toEqual([[], copies]);
});

test.each([
  ["has its picture or player again", MIB, 1],
  ["is not read from the cache when it is large", 1024 * MIB, 0],
])("after a reload, a refused file %s", async (_, size, urls) => {
  const { store } = await refusedFile();
  // A record loses its object URL with the page, so it is taken out here. Only the recorded size
  // changes; the cached file still has three bytes.
  store.set({ ...OUTAGE, fileTransfers: store.get().fileTransfers.map(({ url, ...record }) => ({ ...record, size })) });
  // Signing in is what makes the retry code look for kept files without a URL.
  store.set(ONLINE);
  await settle();
  expect(store.get().fileTransfers.filter(({ url }) => url)).toHaveLength(urls);
});

test("a receipt shows that a file did arrive, so that there is nothing to retry", async () => {
  const { retry, receive, sent, record } = await sentFile({ error: "upload_failed" });
  receive("file_received", { peer: PEER_ID });
  // The receipt has moved the record out of "error", the only status that a retry accepts, so it
  // returns before it reads or asks anything.
  await retry();
  expect([record()?.status, sent]).toEqual(["complete", []]);
});

test("a failed upload keeps its line while there is no connection", async () => {
  const { retry, store, record } = await sentFile({ error: "upload_failed" });
  store.set(OUTAGE);
  // The connection is checked before the record is touched, so the failure stays and can be
  // retried later.
  await retry();
  expect([record()?.status, store.get().status]).toEqual(["error", "Нет соединения"]);
});

test.each<[string, Partial<FileTransfer>, Partial<AppState>, string, number, string]>([
  ["is shown as sent if the server has it", {}, {}, "file_url", 1, "uploaded"],
  ["stays failed if the server doesn't know it, and is asked for once", {}, {}, "file_error", 1, "error"],
  ["is left to the tab that has the connection", {}, { netLeader: false }, "", 0, "error"],
  ["is not asked for if all of it might come back through the socket", { isHandedOver: false }, {}, "", 0, "error"],
  ["is not asked for if the server has refused it", { error: "size_mismatch" }, {}, "", 0, "error"],
])("a file whose page ended before the server's answer %s", async (_, failure, state, type, questions, status) => {
  const { store, sent, receive, record } = await sentFile({ error: "upload_failed", isHandedOver: true, ...failure });
  // The tab that had the connection has been killed. This one takes the lead before it knows that it must sign in.
  for (const netLeader of [false, true]) store.set({ netLeader });
  // The second sign-in shows that the question isn't repeated: an id that got a definite answer
  // stays in the set of those asked for.
  for (let signIns = 0; signIns < 2; signIns++) {
    // The case's state comes after ONLINE, so that a tab without the lead signs in as such.
    for (const change of [OUTAGE, { ...ONLINE, ...state }]) store.set(change);
    const { status } = store.get();
    if (type) receive(type, { reason: "not_found" });
    await settle();
    expect(store.get().status, "nothing is said").toBe(status);
  }
  // With 0 questions the expected list is empty, so any frame at all fails the case.
  expect(sent).toEqual(Array(questions).fill({ type: "file_get", file_id: "f1", transport: "http" }));
  expect(record()?.status).toBe(status);
});
