import { mkdirSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { FileStore } from "@tus/file-store";
import { Upload } from "@tus/server";
import sharp from "sharp";
import type { Database, Picture, StoredFile } from "./records";
import { newId, sha256 } from "./secrets";

const THUMB_SIDE_PX = 480;

/** Unlike JPEG, it keeps the transparency of a sticker. */
export const THUMB_MIME = "image/webp";

/** The bytes of the files, on disk. Both upload transports write to the same place. */
export function createFileShelf(dataDir: string, db: Database) {
  const directory = join(dataDir, "files");
  mkdirSync(directory, { recursive: true });
  const store = new FileStore({ directory });

  const pathOf = (file: StoredFile) => join(directory, file.id);
  const thumbPathOf = (file: StoredFile) => `${pathOf(file)}.thumb.webp`;

  async function reserve(fields: Pick<StoredFile, "ownerId" | "name" | "size" | "mime">): Promise<StoredFile> {
    const file: StoredFile = { ...fields, id: newId("f"), sha256: null, picture: null, chats: new Set() };
    await store.create(new Upload({ id: file.id, size: file.size, offset: 0 }));
    db.files.set(file.id, file);
    return file;
  }

  async function makeThumbnail(file: StoredFile, bytes: Buffer): Promise<Picture | null> {
    try {
      const { width, height } = (await sharp(bytes).metadata()).autoOrient;
      const thumb = await sharp(bytes)
        .autoOrient()
        .resize(THUMB_SIDE_PX, THUMB_SIDE_PX, { fit: "inside", withoutEnlargement: true })
        .webp()
        .toFile(thumbPathOf(file));
      return { width, height, thumbWidth: thumb.width, thumbHeight: thumb.height };
    } catch {
      // The type is only the sender's claim: what does not decode stays a plain file.
      return null;
    }
  }

  /** Makes the file available for download, unless bytes are missing. */
  async function seal(file: StoredFile): Promise<boolean> {
    const bytes = await readFile(pathOf(file));
    if (bytes.length !== file.size) return false;
    if (file.mime?.startsWith("image/")) file.picture = await makeThumbnail(file, bytes);
    file.sha256 = sha256(bytes);
    return true;
  }

  return { store, pathOf, thumbPathOf, reserve, seal };
}

export type FileShelf = ReturnType<typeof createFileShelf>;

export function mayDownload(file: StoredFile, userId: string): boolean {
  return file.ownerId === userId || [...file.chats].some((chat) => chat.members.has(userId));
}
