// @vitest-environment node
import { pbkdf2, randomBytes } from "node:crypto";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { get } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import WebSocket from "ws";
import type { GatewayMessage, OutgoingFrame } from "../../src/core/model/frames/gateway-message";
import { attachGateway, listenOnLoopback } from "./gateway";

const PASSWORD = "верный пароль";

/**
 * Opens a socket and gathers what arrives in an inbox. Listening starts before the opening is
 * awaited, so that a frame sent at once is not missed.
 */
async function connect(port: number, headers = {}) {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/ws`, { headers });
  const inbox: GatewayMessage[] = [];
  socket.on("message", (data) => inbox.push(JSON.parse(String(data))));
  await once(socket, "open");

  const send = (frame: OutgoingFrame) => socket.send(JSON.stringify(frame));
  /** Takes the oldest frame of that type out of the inbox. */
  function next(type: string): Promise<GatewayMessage> {
    // Throws while there is no such frame, which makes waitFor try again. A found frame is
    // removed, so the same one cannot satisfy two expectations; frames of other types stay for
    // later checks.
    const take = () => {
      const frame = inbox.find((candidate) => candidate.type === type);
      if (!frame) throw new Error(`No ${type} among ${inbox.map((other) => other.type)}`);
      inbox.splice(inbox.indexOf(frame), 1);
      return frame;
    };
    return vi.waitFor(take, { interval: 5, timeout: 4000 });
  }
  // Most answers are named after the request, as "history" gets "history_result"; others must be
  // named by the caller. The answer is matched by type alone, so an older frame of that type still
  // in the inbox would be taken instead.
  function ask(frame: OutgoingFrame, answer = `${frame.type}_result`) {
    send(frame);
    return next(answer);
  }
  return { socket, inbox, send, next, ask };
}

/**
 * The returned client is already signed in. Its session can be used to sign in further sockets as
 * the same user.
 */
async function register(port: number) {
  const client = await connect(port);
  const { id, session } = await client.ask({ type: "register", password: PASSWORD }, "register_ok");
  return { ...client, id: String(id), session: String(session) };
}

/** A gateway on which Anna and Boris are contacts and a third user knows neither. */
async function start() {
  // Port 0 gives each test a gateway of its own, and so does the fresh data folder.
  const { server, port } = await listenOnLoopback(0);
  const dataDir = mkdtempSync(join(tmpdir(), "gateway-"));
  const options = { dataDir, siteDir: join(dataDir, "site") };
  let gateway = attachGateway(server, options);
  // Reads the variable only when the test ends, so it closes the gateway that a restart put in
  // place. The folder goes last, because closing the gateway still saves into it.
  onTestFinished(async () => {
    await gateway.close();
    server.close();
    rmSync(dataDir, { recursive: true, maxRetries: 3 });
  });
  // Closing saves the database and attaching loads it from the same folder. The HTTP server keeps
  // running, so the port stays the same, but open sockets are cut.
  async function restart() {
    await gateway.close();
    gateway = attachGateway(server, options);
  }

  const [anna, boris, stranger] = await Promise.all([register(port), register(port), register(port)]);
  // The result is awaited before Boris answers, since there must be a request for him to accept.
  await anna.ask({ type: "authz_request", to: boris.id });
  await boris.ask({ type: "authz_response", peer: anna.id, accept: true });
  return { port, restart, anna, boris, stranger };
}

const bearer = (token: unknown) => ({ Authorization: `Bearer ${token}` });
const texts = (page: GatewayMessage) => (page.rows as { text: string }[]).map(({ text }) => text);

test("contacts exchange a message, and a stranger can neither write, edit nor befriend unasked", async () => {
  const { anna, boris, stranger } = await start();
  // The acknowledgement carries the id that the gateway gave the message, and Boris must receive
  // the same one.
  const ack = await anna.ask({ type: "send", to: boris.id, text: "Привет" }, "message_delivered");
  expect(await boris.next("message")).toMatchObject({ id: ack.id, from: anna.id, text: "Привет" });
  // Unread messages are counted by the other side's id.
  expect((await boris.next("unread_counts")).counts).toEqual({ [anna.id]: 1 });
  // The sender gets the acknowledgement, not a copy of the message itself.
  expect(anna.inbox.map(({ type }) => type)).not.toContain("message");

  // Boris never asked for this contact, so accepting it must not create one.
  expect(await stranger.ask({ type: "authz_response", peer: boris.id, accept: true })).toMatchObject({ ok: false });
  const refusal = await stranger.ask({ type: "send", to: boris.id, text: "Эй" }, "message_blocked");
  expect(refusal.reason).toBe("not_authorized");
  // The id is a real one, so the refusal cannot come from a missing message.
  const edit = await stranger.ask({ type: "message_edit", id: Number(ack.id), text: "Эй" }, "message_edited");
  expect(edit.ok).toBe(false);
});

test("history comes in pages and deltas, and only to the two sides", async () => {
  const { anna, boris, stranger } = await start();
  const ids: number[] = [];
  // Each message is acknowledged before the next is sent, which keeps the ids in the order of the
  // texts.
  for (const text of ["1", "2", "3", "4", "5"]) {
    ids.push(Number((await anna.ask({ type: "send", to: boris.id, text }, "message_delivered")).id));
  }
  const request = { type: "history", peer: anna.id, limit: 3 } as const;

  // With before_id at 0 the page holds the newest messages. Three of the five fit, so more remain.
  const newest = await boris.ask({ ...request, before_id: 0 });
  expect([texts(newest), newest.before_id, newest.has_more]).toEqual([["3", "4", "5"], 0, true]);
  // The bound itself is left out: before the id of "3" come "1" and "2", and nothing older is
  // left.
  const older = await boris.ask({ ...request, before_id: ids[2] });
  expect([texts(older), older.has_more]).toEqual([["1", "2"], false]);
  // A delta runs forward from the id after "1" and takes the oldest three, so "5" is not in it. It
  // carries neither of the paging fields.
  const delta = await boris.ask({ ...request, since_id: ids[0] });
  expect([texts(delta), delta.before_id, delta.has_more]).toEqual([["2", "3", "4"], undefined, undefined]);
  // The stranger names Anna as the peer, yet sees nothing of what she wrote to Boris.
  expect(texts(await stranger.ask({ ...request, before_id: 0 }))).toEqual([]);
});

test("a file begun over HTTP and finished over the socket arrives unchanged by either way", async () => {
  const { anna, boris, stranger } = await start();
  const bytes = randomBytes(150_000);
  // The first 100,000 bytes go over HTTP and the remaining 50,000 over the socket.
  const split = 100_000;
  const file = { local_id: "1", name: "данные.bin", size: bytes.length, to: boris.id };
  expect(await stranger.ask({ type: "file_offer", ...file })).toMatchObject({ ok: false, reason: "not_authorized" });

  const offer = await anna.ask({ type: "file_offer", transport: "http", ...file });
  // The recipient hears of the file, and learns its id, before its content has arrived.
  const file_id = String((await boris.next("file_offer")).file_id);
  const headers = { ...bearer(offer.upload_auth_token), "Tus-Resumable": "1.0.0" };
  const patch = { "Upload-Offset": "0", "Content-Type": "application/offset+octet-stream" };
  const uploadUrl = String(offer.upload_url);
  await fetch(uploadUrl, { method: "PATCH", headers: { ...headers, ...patch }, body: bytes.subarray(0, split) });
  // The upload's offset equals the bytes stored so far, from which a sender can resume.
  expect((await fetch(uploadUrl, { method: "HEAD", headers })).headers.get("Upload-Offset")).toBe(String(split));
  // Until the upload is complete, the recipient cannot fetch the file.
  expect((await boris.ask({ type: "file_get", file_id }, "file_error")).reason).toBe("not_found");
  // Chunk numbers start at 0 here, although part of the file has already come over HTTP.
  anna.send({ type: "file_chunk", file_id, seq: 0, data: bytes.subarray(split).toString("base64") });
  anna.send({ type: "file_upload_complete", file_id });
  // The two frames above are not awaited. The test goes on once a frame sent after them has been
  // answered.
  await anna.ask({ type: "profile_get" }, "profile");

  const link = await boris.ask({ type: "file_get", file_id, transport: "http" }, "file_url");
  const whole = await fetch(String(link.url), { headers: bearer(link.auth_token) });
  expect(bytes.equals(Buffer.from(await whole.arrayBuffer()))).toBe(true);
  // The ETag of the full download proves that the file is still the same, so the answer is the
  // tail with status 206 instead of the whole file.
  const range = { Range: `bytes=${split}-`, "If-Range": whole.headers.get("ETag") ?? "" };
  const rest = await fetch(String(link.url), { headers: { ...bearer(link.auth_token), ...range } });
  expect([rest.status, bytes.subarray(split).equals(Buffer.from(await rest.arrayBuffer()))]).toEqual([206, true]);

  // Once the completion is here, the chunks before it are in the inbox in the order they came,
  // ready to be joined.
  await boris.ask({ type: "file_get", file_id }, "file_download_complete");
  const chunks = boris.inbox.filter(({ type }) => type === "file_chunk");
  expect(bytes.equals(Buffer.concat(chunks.map(({ data }) => Buffer.from(String(data), "base64"))))).toBe(true);

  expect((await stranger.ask({ type: "file_get", file_id }, "file_error")).reason).toBe("not_found");
  // These headers still carry the upload's token, which must not open the download address.
  expect((await fetch(String(link.url), { headers })).status).toBe(401);
});

test("what came on a closed socket is in the history that the next one gets", async () => {
  const { port, anna, boris } = await start();
  // Long enough to be packed if the gateway offered that.
  const sent = ["1", "2", "3", "4"].map((digit) => digit.repeat(4000));
  for (const text of sent) anna.send({ type: "send", to: boris.id, text });
  // Nothing is left in the socket's own buffer then, so closing it does not race with unsent
  // texts.
  await vi.waitFor(() => expect(anna.socket.bufferedAmount).toBe(0), { interval: 1 });
  // Unpacking would have to wait for this, as it does on a busy machine.
  for (let job = 0; job < 8; job++) pbkdf2("", "", 100_000, 32, "sha256", () => {});
  anna.socket.close();
  const next = await connect(port);
  await next.ask({ type: "auth", session: anna.session }, "auth_ok");
  // The limit exceeds the four texts, so a missing, repeated or reordered one would show.
  expect(texts(await next.ask({ type: "history", peer: boris.id, limit: 9 }))).toEqual(sent);
});

test("a sender can write only into the file that was offered", async () => {
  const { anna, boris } = await start();
  const offer = { type: "file_offer", transport: "http", name: "a.txt", size: 3 } as const;
  // Anna offers one file and Boris another, each with a token for its own address.
  const theirs = await anna.ask({ ...offer, local_id: "1", to: boris.id });
  const own = await boris.ask({ ...offer, local_id: "2", to: anna.id });
  const write = (url: string, { upload_auth_token }: GatewayMessage, body = "") => {
    const headers = {
      "Tus-Resumable": "1.0.0",
      "Upload-Offset": "0",
      "Content-Type": "application/offset+octet-stream",
    };
    return fetch(url, { method: "PATCH", headers: { ...headers, ...bearer(upload_auth_token) }, body });
  };

  // Boris's token fits the path, but the query ends in the id of Anna's file. Had the bytes gone
  // there, its offset would no longer be 0 and the next write would be refused.
  await write(`${own.upload_url}?x=/${theirs.file_id}`, own, "bad");
  expect((await write(String(theirs.upload_url), theirs, "yes")).status).toBe(204);
});

test("a request for anything but a path is refused, since it could name any file on Windows", async () => {
  const { port } = await start();
  // Node's own get puts the path into the request as given, whereas fetch would parse the address
  // first.
  const [response] = await once(get({ port, path: "foo://h/..\\..\\package.json" }), "response");
  expect(response.statusCode).toBe(400);
});

test("file addresses have the scheme by which the page reaches the gateway", async () => {
  const { port, anna, boris } = await start();
  // Each case needs a new connection, because the gateway settles the origin from the headers with
  // which the socket was opened.
  const uploadOrigin = async (headers: object) => {
    const client = await connect(port, headers);
    await client.ask({ type: "auth", session: anna.session }, "auth_ok");
    const file = { local_id: "1", name: "a.txt", size: 3, to: boris.id };
    const { upload_url } = await client.ask({ type: "file_offer", transport: "http", ...file });
    return new URL(String(upload_url)).origin;
  };
  const host = "chat.example";
  // The page's origin is the host with HTTPS in front, so the upload address gets HTTPS too.
  // Without an origin header, as in the next case, it stays HTTP.
  expect(await uploadOrigin({ host, origin: "https://chat.example" })).toBe("https://chat.example");
  expect(await uploadOrigin({ host })).toBe("http://chat.example");
  // Some proxies pass on the gateway's own address as the host, and there it speaks no HTTPS.
  expect(await uploadOrigin({ origin: "https://chat.example" })).toBe(`http://127.0.0.1:${port}`);
});

test("a file stays in its chat for as long as a message there brings or forwards it", async () => {
  const { anna, boris } = await start();
  const offer = await anna.ask({ type: "file_offer", local_id: "1", name: "a.txt", size: 3, to: boris.id });
  const file_id = String(offer.file_id);
  anna.send({ type: "file_chunk", file_id, seq: 0, data: btoa("abc") });
  anna.send({ type: "file_upload_complete", file_id });
  // Refers to the stored file by its id, so forwarding sends no bytes again.
  const forward = {
    id: Number(offer.msg_id),
    attachment: { kind: "file", fileId: file_id, name: "a.txt", size: 3 },
  } as const;
  const { id } = await anna.ask({ type: "send", to: boris.id, text: "a.txt", forward }, "message_delivered");

  // The first message is gone, but the forwarded one still holds the file in the chat. Only after
  // that is deleted too does the file become unavailable.
  await anna.ask({ type: "message_delete", id: Number(offer.msg_id) }, "message_deleted");
  await boris.ask({ type: "file_get", file_id }, "file_download_complete");
  await anna.ask({ type: "message_delete", id: Number(id) }, "message_deleted");
  expect((await boris.ask({ type: "file_get", file_id }, "file_error")).reason).toBe("not_found");
});

test("a contact request, and its withdrawal, is told to the user's other devices", async () => {
  const { port, anna, stranger } = await start();
  const other = await connect(port);
  await other.ask({ type: "auth", session: anna.session }, "auth_ok");
  // Takes one roster from the inbox per call, so each expectation sees the next state and not an
  // earlier one.
  const requests = async () => (await other.next("roster_full")).pending_out;
  // This roster comes with signing in. It has to be taken here, or the next check would read it
  // instead of the one with the request.
  expect(await requests()).toEqual([]);
  anna.send({ type: "authz_request", to: stranger.id });
  expect(await requests()).toEqual([stranger.id]);
  anna.send({ type: "authz_cancel", peer: stranger.id });
  expect(await requests()).toEqual([]);
});

test("a group forms by invitation and stays closed to a stranger", async () => {
  const { anna, boris, stranger } = await start();
  const { group } = await anna.ask({ type: "group_create", name: "Поход" });
  const group_id = (group as { id: string }).id;
  const added = await anna.ask({ type: "group_add", group_id, members: [boris.id, stranger.id] });
  // The stranger is not among Anna's contacts and is left out, while the request as a whole
  // succeeds.
  expect(added.invited).toEqual([boris.id]);
  await boris.ask({ type: "group_invite_response", group_id, accept: true }, "group_added");
  boris.send({ type: "send", room: group_id, text: "Я с вами" });
  expect(await anna.next("message")).toMatchObject({ room: group_id, from: boris.id });

  // Boris is a member but not the owner, so he cannot disband the group.
  expect((await boris.ask({ type: "group_disband", group_id })).ok).toBe(false);
  expect((await stranger.ask({ type: "group_invite_response", group_id, accept: true })).reason).toBe("no_invite");
  expect((await stranger.ask({ type: "send", room: group_id, text: "Эй" }, "error")).message).toBe("not_in_group");
  const history = await stranger.ask({ type: "history", room: group_id, limit: 1 }, "error");
  expect(history.message).toBe("forbidden_or_not_found");
});

test("a user who ends the other sessions cuts their connections", async () => {
  const { port, anna } = await start();
  const other = await connect(port);
  // Signing in with the password opens a second session. With Anna's token it would be the same
  // session, and there would be no other to end.
  await other.ask({ type: "auth", id: anna.id, password: PASSWORD }, "auth_ok");
  // Waiting begins before the request, since the connection may close before its answer is read.
  const closed = once(other.socket, "close");
  expect((await anna.ask({ type: "sessions_logout_others" })).count).toBe(1);
  await closed;
  expect(other.inbox.map(({ type }) => type)).not.toContain("session_replaced");
});

test("a restart keeps sessions and messages, and rubbish or a wrong password opens nothing", async () => {
  const { port, restart, anna, boris } = await start();
  await anna.ask({ type: "send", to: boris.id, text: "До завтра" }, "message_delivered");
  // Kept in a message, such a list would make every later saving fail.
  const endlessList = "[".repeat(20_000) + "]".repeat(20_000);
  // Written as raw text, because the typed send has no place for such a value.
  anna.socket.send(`{"type":"send","to":"${boris.id}","text":"Эй","reply":{"id":${endlessList}}}`);
  // Taken before the restart, which cuts this socket.
  const refusal = await anna.next("error");
  await restart();
  expect(refusal.message).toBe("bad_frame");
  const client = await connect(port);

  // Broken JSON, JSON that is no object, and a type that every plain object inherits as a property
  // name: a careless lookup of handlers would find something for the last.
  for (const rubbish of ["{", "null", '{"type":"constructor"}']) {
    client.socket.send(rubbish);
    expect((await client.next("error")).message).toBe("bad_frame");
  }
  expect((await client.ask({ type: "auth", id: boris.id, password: "не тот" }, "auth_fail")).reason).toBe(
    "bad_password",
  );
  // The failed sign-in has left the connection open but without a user.
  expect((await client.ask({ type: "group_list" }, "error")).message).toBe("not_authenticated");

  await client.ask({ type: "auth", session: boris.session }, "auth_ok");
  expect(texts(await client.ask({ type: "history", peer: anna.id, limit: 9 }))).toEqual(["До завтра"]);
  // Logging out ends the session itself, so its token is refused even on this same connection.
  client.send({ type: "logout" });
  expect((await client.ask({ type: "auth", session: boris.session }, "auth_fail")).reason).toBe("session_invalid");
});
