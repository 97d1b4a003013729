/*
 * Takes files from senders and hands them to those who may read them. An offer reserves the file
 * and posts its message at once; the bytes follow over HTTP to a granted URL or as `file_chunk`
 * frames, and `file_upload_complete` seals the result. Until then `sha256` is null, and this
 * decides what is allowed: chunks and completion need it null, sending the file out needs it set.
 * Downloads take the same two ways, chosen by the frame's `transport`.
 */
import { createReadStream } from "node:fs";
import { appendFile, stat } from "node:fs/promises";
import { asFileName, asLongText, asName } from "../../../src/core/bounded-text";
import { asPositiveInteger, asText } from "../../../src/core/readers";
import { addMessage } from "../data/chats";
import { mayDownload, THUMB_MIME } from "../data/file-shelf";
import type { StoredFile } from "../data/records";
import { newId, newToken } from "../data/secrets";
import { deliver, writableChat } from "../socket/delivery";
import { type Grant, tell } from "../socket/hub";
import type { Handlers, Request, Untrusted } from "../socket/request";

/**
 * This is 536,870,912 bytes, and a file of exactly that size is still accepted.
 */
const FILE_MAX_BYTES = 512 * 1024 * 1024;
/**
 * 65,536 bytes become 87,384 characters of base64 in a full chunk's frame.
 */
const CHUNK_BYTES = 64 * 1024;

function grant(purpose: Grant["purpose"], file: StoredFile, { hub, client }: Request) {
  // The upload server takes the last segment for the file's id; every download gets a URL of its own.
  const path = purpose === "upload" ? `/uploads/${file.id}` : `/files/${newId(purpose)}`;
  const token = newToken();
  // The token is stored under the path, so a request can be matched by its URL and then checked
  // against the token and the purpose. The URL itself starts with the origin by which this client
  // reaches the gateway.
  hub.grants.set(path, { token, purpose, file });
  return { url: client.origin + path, token };
}

function fail(fileId: unknown, reason: string, { reply }: Request): void {
  reply({ type: "file_error", file_id: fileId, reason });
}

/**
 * Gives nothing for an unknown file, one that another user owns, or one that is already sealed, so
 * a finished file can no longer be appended to.
 */
function unfinishedUpload(fileId: unknown, { db, user }: Request): StoredFile | undefined {
  const file = db.files.get(asText(fileId));
  return file?.ownerId === user.id && file.sha256 === null ? file : undefined;
}

function reachableFile(fileId: unknown, { db, user }: Request): StoredFile | undefined {
  const file = db.files.get(asText(fileId));
  return file && mayDownload(file, user.id) ? file : undefined;
}

/**
 * The id may come straight from a client, so access is checked here again. An owner who fetches
 * their own file causes no notice.
 */
function tellSender(type: "file_accept_notice" | "file_received", fileId: unknown, request: Request): void {
  const { hub, user } = request;
  const file = reachableFile(fileId, request);
  if (file && file.ownerId !== user.id) tell(hub, file.ownerId, { type, file_id: file.id, peer: user.id });
}

function sendUrls(file: StoredFile, request: Request): void {
  const { id, name, size, mime, sha256, picture } = file;
  const { url, token } = grant("download", file, request);
  // The thumbnail has a grant of its own, with a separate URL and token. Without a picture,
  // `preview` is undefined and its spread adds no fields.
  const thumb = picture && grant("thumbnail", file, request);
  const preview = picture && {
    thumb_url: thumb?.url,
    thumb_auth_token: thumb?.token,
    thumb_mime: THUMB_MIME,
    thumb_w: picture.thumbWidth,
    thumb_h: picture.thumbHeight,
    media_w: picture.width,
    media_h: picture.height,
  };
  request.reply({ type: "file_url", file_id: id, url, auth_token: token, name, size, mime, sha256, ...preview });
}

async function sendChunks(file: StoredFile, request: Request): Promise<void> {
  const { hub, reply } = request;
  const { id, name, size, mime, ownerId } = file;
  const [firstChat] = file.chats;
  reply({ type: "file_download_begin", file_id: id, name, size, mime, from: ownerId, room: firstChat?.room?.id });
  // The connection handles one frame at a time, so this client's later requests wait until the
  // last chunk is written. Each chunk is encoded on its own and can be decoded without its
  // neighbours.
  for await (const data of createReadStream(hub.shelf.pathOf(file), { highWaterMark: CHUNK_BYTES })) {
    reply({ type: "file_chunk", file_id: id, data: data.toString("base64") });
  }
  reply({ type: "file_download_complete", file_id: id });
  // The client confirms only what it fetched over HTTP.
  tellSender("file_received", id, request);
}

async function sendFile(frame: Untrusted<"file_get">, request: Request): Promise<void> {
  const file = reachableFile(frame.file_id, request);
  // "not_found" also tells the client to ask again later, when the sender has finished.
  if (!file?.sha256) return fail(frame.file_id, "not_found", request);
  // Any transport other than "http", a missing one included, gets the file in chunks over the
  // socket.
  return frame.transport === "http" ? sendUrls(file, request) : sendChunks(file, request);
}

export const fileHandlers = {
  async file_offer(frame, request) {
    const { hub, db, user, client, accept, refuse } = request;
    const chat = writableChat(db, user, frame);
    const size = asPositiveInteger(frame.size);
    if (typeof chat === "string") return refuse(chat);
    if (!size) return refuse("bad_size");
    if (size > FILE_MAX_BYTES) return refuse("file_too_large");
    const name = asFileName(frame.name) || "файл";
    // The shelf is asked only after all checks have passed, so a refused offer reserves nothing.
    const file = await hub.shelf.reserve({ ownerId: user.id, name, size, mime: asName(frame.mime) || null });
    const message = addMessage(db, chat, { from: user.id, text: asLongText(frame.text), file });
    const upload = frame.transport === "http" ? grant("upload", file, request) : undefined;
    accept({ file_id: file.id, msg_id: message.id, upload_url: upload?.url, upload_auth_token: upload?.token });
    // The offering connection is left out because `accept` has already given it the ids. The
    // others hear of the file before its bytes are here, and an early `file_get` is answered with
    // "not_found".
    deliver(hub, message, client);
  },

  // Chunks continue whatever is on disk: after a fallback from HTTP their numbers start at 0 again.
  async file_chunk(frame, request) {
    const file = unfinishedUpload(frame.file_id, request);
    if (!file) return fail(frame.file_id, "not_authorized", request);
    const path = request.hub.shelf.pathOf(file);
    const bytes = Buffer.from(asText(frame.data), "base64");
    // Checked before writing, so a chunk that is too long leaves the file untouched. With a size
    // of 100 and 90 bytes on disk, a chunk of 10 fits and one of 11 fails. Chunks of one
    // connection run in turn, so none is appended between this check and the write below.
    if ((await stat(path)).size + bytes.length > file.size) return fail(file.id, "size_mismatch", request);
    await appendFile(path, bytes);
  },

  async file_upload_complete(frame, request) {
    const { hub } = request;
    const file = unfinishedUpload(frame.file_id, request);
    if (!file) return fail(frame.file_id, "not_authorized", request);
    // Sealing comes before the look at `picture`, so a preview is announced only for a complete
    // upload. The notice goes to the members of each chat that holds the file, its sender among
    // them.
    if (!(await hub.shelf.seal(file))) return fail(file.id, "size_mismatch", request);
    if (!file.picture) return;
    for (const chat of file.chats) tell(hub, chat.members, { type: "file_preview_ready", file_id: file.id });
  },

  file_accept(frame, request) {
    // The notice depends on access alone, so the sender gets it even while the upload is
    // unfinished and `sendFile` answers "not_found".
    tellSender("file_accept_notice", frame.file_id, request);
    return sendFile(frame, request);
  },

  // The file stays in the chat, and the only notice that the client knows would fail the sender's upload.
  file_reject: () => {},

  file_get: sendFile,
  file_downloaded: (frame, request) => tellSender("file_received", frame.file_id, request),
} satisfies Partial<Handlers>;
