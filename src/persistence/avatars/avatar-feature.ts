import { lazyModule } from "../../core/async/lazy-module";
import { pickFiles } from "../../core/dom/fields/pick-files";
import { NO_CONNECTION } from "../../core/guards";
import type { ChatKind } from "../../core/model/chat-target";
import type { Send } from "../../core/model/frames/gateway-message";
import { asText } from "../../core/readers";
import type { Store } from "../../core/store";
import { forgetAvatarRequest } from "./avatar-requests";
import { endUpload, isUploading, removeStoredAvatar, showUpload, storeAvatar } from "./avatar-store";
import { parseAvatarDataUrl } from "./avatar-transport";

const ERROR_TEXTS = new Map([
  ["avatar_transport_too_large", "Изображение слишком тяжёлое для аватарки"],
  ["file_too_large", "Файл слишком большой для аватарки"],
  ["not_image", "Нужен файл изображения"],
  ["image_load_failed", "Не удалось прочитать изображение"],
]);

const MAX_UPLOADS = 3;
const UPLOADING = "Аватар загружается…";

const encoder = lazyModule(() => import("./avatar-encoder"));

interface AvatarOptions {
  store: Store;
  send: Send;
}

function errorCode(error: unknown): string {
  return asText(error instanceof Error ? error.message : error) || "ошибка";
}

function describeAvatarError(error: unknown): string {
  const code = errorCode(error);
  return ERROR_TEXTS.get(code) ?? code;
}

function chooseImageFile(onChosen: (file: File) => void): void {
  pickFiles({ accept: "image/*" }, ([file]) => file && onChosen(file));
}

export function createAvatarFeature({ store, send }: AvatarOptions) {
  let latestChoice: File | null = null;

  /** Has every avatar drawn again and tells the user why. */
  function bumpAvatars(status: string): void {
    store.set({ avatarsRev: store.get().avatarsRev + 1, status });
  }

  function reportFailure(reason: string): null {
    bumpAvatars(`Не удалось загрузить аватар: ${reason}`);
    return null;
  }

  /** The file as a small data URL, or null after the user has been told what is wrong with it. */
  async function encode(file: File, describe: (error: unknown) => string): Promise<string | null> {
    const loaded = await encoder.load();
    if (!loaded) return reportFailure(NO_CONNECTION);
    return loaded.encodeAvatarFromFile(file).catch((error) => reportFailure(describe(error)));
  }

  /** A picture of the user's own choice for any chat; it never leaves the device. */
  function pickAvatarFor(kind: ChatKind, id: string): void {
    chooseImageFile(async (file) => {
      const dataUrl = await encode(file, errorCode);
      if (!dataUrl) return;
      storeAvatar(kind, id, dataUrl);
      bumpAvatars(`Аватар обновлён: ${id}`);
    });
  }

  function removeAvatar(kind: ChatKind, id: string): void {
    removeStoredAvatar(kind, id);
    // The server's own picture of the contact takes the place of the removed one.
    forgetAvatarRequest(id);
    bumpAvatars(`Аватар удалён: ${id}`);
  }

  async function setProfileAvatar(file: File | null): Promise<void> {
    const { selfId } = store.get();
    if (!selfId || !file) return;
    latestChoice = file;
    const dataUrl = await encode(file, describeAvatarError);
    if (!dataUrl) return;
    store.set({ status: UPLOADING });
    await upload(selfId, dataUrl, file);
  }

  /** Resolves when the user is signed in and connected: at once, if that is so already. */
  function signedInAgain(): Promise<void> {
    return new Promise((resolve) => {
      if (store.get().authed) resolve();
      else store.once(({ authed }) => authed, resolve);
    });
  }

  /** Until the server has answered, the picture may have been lost with the connection. */
  async function upload(selfId: string, dataUrl: string, choice: File, attempts = MAX_UPLOADS): Promise<void> {
    // A phone's file chooser hides the page, which then has to connect and sign in again.
    await signedInAgain();
    if (store.get().selfId !== selfId || choice !== latestChoice) return;
    const { mime, base64 } = parseAvatarDataUrl(dataUrl);
    if (attempts === 0 || !send({ type: "avatar_set", mime, data: base64 })) {
      endUpload(selfId);
      reportFailure(NO_CONNECTION);
      return;
    }
    showUpload(selfId, dataUrl);
    bumpAvatars(UPLOADING);
    const repeat = () => isUploading(selfId) && upload(selfId, dataUrl, choice, attempts - 1);
    store.once(({ authed }) => !authed, repeat);
  }

  /** The stored image stays until the server has confirmed. */
  function clearProfileAvatar(): void {
    const { selfId } = store.get();
    if (!selfId) return;
    if (!send({ type: "avatar_clear" })) {
      store.set({ status: NO_CONNECTION });
      return;
    }
    // A new picture that is still on its way must not be sent again after the removal.
    latestChoice = null;
    endUpload(selfId);
    bumpAvatars("Удаляем аватар…");
  }

  return { bumpAvatars, pickAvatarFor, removeAvatar, setProfileAvatar, clearProfileAvatar };
}
