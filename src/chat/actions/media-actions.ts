/*
 * Carries out clicks on voice placeholders, inline videos and file previews. A preview is tried at
 * its message line first, then from a URL at hand, then from the cache, and only then fetched from
 * the server, so an open needs the connection only when local sources fail. An inline video falls
 * back to the viewer when it cannot be shown or started. A voice placeholder queues its file and
 * locks its button for a while, unless a live player has already taken its place. What to open is
 * read from the data attributes of the clicked elements.
 */
import type { ShowToast } from "../../core/appearance/toast-feature";
import { isVideoFile } from "../../core/format/files/file-kind";
import { requireConnected, requireConnectedAndAuthed, requireThat } from "../../core/guards";
import { UNNAMED_FILE } from "../../core/model/files";
import { canAskServer } from "../../core/model/state/account/online";
import { SIGN_IN_FIRST } from "../../core/model/state/dialogs";
import { getSelectedChatKey } from "../../core/model/state/selected-chat";
import { asInteger, asNumber, asOneOf, asText, asTextOrNull } from "../../core/readers";
import type { Store } from "../../core/store";
import { ensureVideoMutedDefault } from "../media/video-sound";
import { recordVoiceAutoplayIntent } from "../voice/voice-playback";

const VOICE_TOAST_MS = 3200;
const VOICE_RETRY_AFTER_MS = 10_000;

/** A viewer opened without a line offers no stepping to the neighbouring media. */
const NO_LINE = { chatKey: null, msgIdx: null };

function readPreview({ dataset }: HTMLElement) {
  return {
    kindHint: asOneOf(dataset.fileKind, ["image", "video"]),
    url: asTextOrNull(dataset.url),
    fileId: asTextOrNull(dataset.fileId),
    name: dataset.name || UNNAMED_FILE,
    size: asNumber(dataset.size) ?? 0,
    mime: asTextOrNull(dataset.mime),
    caption: asTextOrNull(dataset.caption),
  };
}

/**
 * Placeholders are left out of the search, so the click made on the result cannot come back as
 * another placeholder click. Ids are compared in code, which spares escaping them for a selector.
 */
function findPlayButton(fileId: string): HTMLElement | undefined {
  const buttons = document.querySelectorAll<HTMLElement>(".chat-voice:not(.chat-voice-placeholder) .chat-voice-play");
  return [...buttons].find((button) => button.closest<HTMLElement>(".chat-voice")?.dataset.fileId === fileId);
}

type Preview = ReturnType<typeof readPreview>;
/**
 * The hint, URL and id are taken out because callers add them back in the form each step needs.
 */
type LoneFile = Omit<Preview, "kindHint" | "url" | "fileId"> & typeof NO_LINE;

interface MediaActionOptions {
  store: Store;
  showToast: ShowToast;
  fileViewer: {
    show: (content: LoneFile & { fileId: string | null; url: string; autoplay: boolean }) => void;
    /**
     * Resolves to false when the line could not be opened, which tells the caller to try the file
     * by itself.
     */
    openFromMessageIndex: (chatKey: string, msgIdx: number, preview: Preview) => Promise<boolean>;
  };
  tryOpenFileViewerFromCache: (fileId: string, file: LoneFile) => Promise<boolean>;
  setPendingFileViewer: (file: LoneFile & { fileId: string }) => void;
  enqueueFileGet: (fileId: string, options: { priority: "high" }) => void;
  fileOffersAccept: (fileId: string) => void;
  closeMobileSidebar: () => void;
}

/** Clicks on a voice note that is not here yet, on an inline video, and on what opens the file viewer. */
export function createChatSurfaceMediaActions(options: MediaActionOptions) {
  const { store, showToast, fileViewer, closeMobileSidebar } = options;
  const fetchFirst = (fileId: string) => options.enqueueFileGet(fileId, { priority: "high" });

  function handleVoicePlaceholderClick(button: HTMLElement, voice: HTMLElement): void {
    const fileId = asText(voice.dataset.fileId);
    if (!fileId) return;
    closeMobileSidebar();
    // While this code was loading, the note may have arrived, and its player have taken the placeholder's place.
    const player = voice.isConnected ? undefined : findPlayButton(fileId);
    if (player) player.click();
    // A player that has arrived needs no connection, so this check applies only to a note that
    // still has to be fetched.
    if (player || !requireConnectedAndAuthed(store)) return;

    // The state on the note and the lock on the button change together. The button is typed as a
    // plain HTMLElement, hence the attribute in place of a disabled property.
    function showLoading(loading: boolean): void {
      voice.dataset.voiceState = loading ? "loading" : "paused";
      button.toggleAttribute("disabled", loading);
    }

    recordVoiceAutoplayIntent(fileId);
    showLoading(true);
    const name = asText(voice.dataset.name);
    store.set({ status: name ? `Загрузка: ${name}` : "Загрузка голосового…" });
    showToast("Загружаю голосовое…", { kind: "info", timeoutMs: VOICE_TOAST_MS });

    // An offered file needs accepting before it can be fetched; one that is not among the incoming
    // offers is requested directly.
    if (store.get().fileOffersIn.some(({ id }) => id === fileId)) {
      options.fileOffersAccept(fileId);
      // The acceptance has to go out first.
      setTimeout(() => fetchFirst(fileId), 0);
    } else {
      fetchFirst(fileId);
    }
    // A live player is another element, so one that is still on the page is still waiting.
    setTimeout(() => voice.isConnected && showLoading(false), VOICE_RETRY_AFTER_MS);
  }

  // Index 0 is a valid line, so the index is compared with null and not tested for truth. An empty
  // chat key or a missing index gives false without asking the viewer.
  async function openAtLine(button: HTMLElement): Promise<boolean> {
    const chatKey = getSelectedChatKey(store.get());
    const msgIdx = asInteger(button.dataset.msgIdx);
    return chatKey !== "" && msgIdx !== null && fileViewer.openFromMessageIndex(chatKey, msgIdx, readPreview(button));
  }

  async function handleMediaToggleClick(button: HTMLElement, video: HTMLVideoElement): Promise<void> {
    if (!video.paused) {
      video.pause();
      button.dataset.videoState = "paused";
      return;
    }
    // The browser cannot decode the picture, and the tile has no sound. The viewer has.
    if (video.readyState > 0 && video.videoWidth === 0) {
      await openAtLine(button);
      return;
    }
    ensureVideoMutedDefault(video);
    // Set before the wait so the button responds at once; the real state is settled after play()
    // has finished.
    button.dataset.videoState = "playing";
    // A start that a pause has cut short is no refusal.
    const refused = await video.play().then(
      () => false,
      (error: unknown) => !(error instanceof DOMException && error.name === "AbortError"),
    );
    // The video may have been paused during the wait, so its own state is asked again. After an
    // AbortError refused is false, a paused video gives "paused", and no viewer opens.
    button.dataset.videoState = refused || video.paused ? "paused" : "playing";
    if (refused) await openAtLine(button);
  }

  async function openLoneFile({ kindHint, url, fileId, ...meta }: Preview): Promise<void> {
    const file = { ...meta, ...NO_LINE };
    const autoplay = kindHint === "video" || isVideoFile(file.name, file.mime);
    // A transfer that has no URL yet is skipped, since there is nothing to show from it.
    const transfer = url ? undefined : store.get().fileTransfers.find((each) => each.id === fileId && each.url);
    const source = url ?? transfer?.url;
    if (source) {
      // The preview's own values win and the transfer fills the gaps: size 0 with a transfer of
      // 2048 gives 2048, and without a transfer it stays 0.
      const known = { size: file.size || (transfer?.size ?? 0), mime: file.mime ?? transfer?.mime ?? null };
      fileViewer.show({ ...file, ...known, fileId, url: source, autoplay });
      return;
    }
    // The cache comes before the connection check, so a cached file opens offline as well.
    if (!fileId || (await options.tryOpenFileViewerFromCache(fileId, file))) return;
    if (!requireConnected(store) || !requireThat(store, canAskServer(store.get()), SIGN_IN_FIRST)) return;
    // Recorded before the fetch is queued, so the request for the viewer is in place by the time
    // the file can arrive.
    options.setPendingFileViewer({ ...file, fileId });
    fetchFirst(fileId);
    store.set({ status: `Скачивание: ${file.name}` });
  }

  async function handleOpenFileViewerClick(button: HTMLElement): Promise<void> {
    const preview = readPreview(button);
    // With neither a URL nor an id there is nothing to open, and the sidebar is left alone.
    if (!preview.url && !preview.fileId) return;
    closeMobileSidebar();
    if (!(await openAtLine(button))) await openLoneFile(preview);
  }

  return { handleVoicePlaceholderClick, handleMediaToggleClick, handleOpenFileViewerClick };
}
