import type { ChatKind } from "../../core/model/chat-target";
import type { ContextMenuTarget } from "../../core/model/dialogs/context-menu";
import { AVATAR_PREFIX, AVATAR_REVISION_PREFIX, markAsFetched } from "../../core/platform/replaceable-values";
import { deviceStorage } from "../../core/platform/storage";
import { asOneOf, asPositiveInteger } from "../../core/readers";
import { readPictureSides } from "./picture-sides";

const AVATAR_MEMORY_CAP = 250;
const MAX_STORED_LENGTH = 220_000;
const MAX_SIDE_PX = 1024;
const PICTURE_URL = /^data:image\/(?:png|jpe?g|webp)(?:;fetched=\d+)?;base64,([a-z0-9+/]+)={0,2}$/i;

// Avatars are not private to an account: every user of the device shares these keys.
const imageKey = (kind: ChatKind, id: string) => `${AVATAR_PREFIX}${kind}:${id}`;
const revisionKey = (kind: ChatKind, id: string) => `${AVATAR_REVISION_PREFIX}${kind}:${id}`;

/** Images that found no room in storage; they last until the page closes. */
const unstoredImages = new Map<string, string>();
/** The users' own new pictures, which the server has not confirmed. A reload brings back the stored ones. */
const uploads = new Map<string, string>();
const revisions = new Map<string, number>();
/** What storage answered, misses included: every render asks for every avatar. */
const storageReads = new Map<string, string | null>();

function setNewest<Value>(memory: Map<string, Value>, key: string, value: Value): void {
  memory.delete(key);
  memory.set(key, value);
  const [oldest] = memory.keys();
  if (oldest !== undefined && memory.size > AVATAR_MEMORY_CAP) memory.delete(oldest);
}

/** Without a key, the user has deleted the browser's data. This page goes on showing the images. */
function forgetChangedRead({ key }: StorageEvent): void {
  if (key !== null) storageReads.delete(key);
}

function readImage(key: string): string | null {
  const known = storageReads.get(key);
  if (known !== undefined) return known;
  // Another tab may store a newer image. Adding the same listener again changes nothing.
  addEventListener("storage", forgetChangedRead);
  const stored = deviceStorage.get(key);
  const image = stored !== null && isStorableAvatarData(stored) ? stored : null;
  storageReads.set(key, image);
  return image;
}

export function avatarKindForTarget(kind: ContextMenuTarget["kind"]): ChatKind | null {
  return kind === "auth_in" || kind === "auth_out" ? "dm" : asOneOf(kind, ["dm", "group", "board"]);
}

/**
 * Contacts choose their own pictures. An SVG or a huge picture of a few kilobytes could freeze the whole app, and the
 * address ends up in a CSS `url()`.
 */
export function isStorableAvatarData(data: string): boolean {
  const [, base64] = (data.length <= MAX_STORED_LENGTH && PICTURE_URL.exec(data)) || [];
  if (!base64 || base64.length % 4 === 1) return false;
  const sides = readPictureSides(atob(base64));
  return sides.length > 0 && sides.every((side) => side <= MAX_SIDE_PX);
}

/** The avatar as a data URL. */
export function getStoredAvatar(kind: ChatKind, id: string): string | null {
  const key = imageKey(kind, id);
  return uploads.get(key) ?? unstoredImages.get(key) ?? readImage(key);
}

export function showUpload(selfId: string, dataUrl: string): void {
  uploads.set(imageKey("dm", selfId), dataUrl);
}

export function isUploading(selfId: string): boolean {
  return uploads.has(imageKey("dm", selfId));
}

/** Shows the stored picture again. Answers the new one, or undefined if another tab has chosen it. */
export function endUpload(selfId: string): string | undefined {
  const key = imageKey("dm", selfId);
  const dataUrl = uploads.get(key);
  uploads.delete(key);
  return dataUrl;
}

function store(key: string, dataUrl: string, write: (key: string, value: string) => boolean): void {
  if (!isStorableAvatarData(dataUrl)) throw new Error("bad_avatar_data");
  storageReads.delete(key);
  unstoredImages.delete(key);
  if (write(key, dataUrl)) return;
  // Left in place, the former image would come back with the next start.
  deviceStorage.remove(key);
  setNewest(unstoredImages, key, dataUrl);
}

/** An image of the user's own choice. Throws "bad_avatar_data" for data that `isStorableAvatarData` refuses. */
export function storeAvatar(kind: ChatKind, id: string, dataUrl: string): void {
  store(imageKey(kind, id), dataUrl, deviceStorage.set);
}

/** An image that the server has, too: on a full device it takes nothing's place, and gives way to everything. */
export function storeFetchedAvatar(id: string, dataUrl: string): void {
  store(imageKey("dm", id), markAsFetched(dataUrl), (key, value) => deviceStorage.write(key, value) === null);
}

export function removeStoredAvatar(kind: ChatKind, id: string): void {
  for (const key of [imageKey(kind, id), revisionKey(kind, id)]) {
    for (const memory of [unstoredImages, revisions, storageReads]) memory.delete(key);
    deviceStorage.remove(key);
  }
}

/** The server's revision of the stored image; 0 when there is none. */
export function getAvatarRev(kind: ChatKind, id: string): number {
  const key = revisionKey(kind, id);
  return revisions.get(key) || (asPositiveInteger(deviceStorage.get(key)) ?? 0);
}

export function setAvatarRev(kind: ChatKind, id: string, revision: number): void {
  const key = revisionKey(kind, id);
  const whole = asPositiveInteger(revision) ?? 0;
  setNewest(revisions, key, whole);
  // Unlike the server's pictures it gives way to nothing: without it, they would replace those that the user has chosen.
  deviceStorage.set(key, String(whole));
}
