import { buildElement, type Child } from "../../../core/dom/build-element";
import { detectFileKind, isPdfFile } from "../../../core/format/files/file-kind";
import type { FileMeta } from "../../../core/model/files";
import { hasPdfReader } from "../../../core/platform/device/device-traits";
import { blobOfObjectUrl, createObjectUrl, releaseObjectUrl, setImageSource } from "../../../core/platform/object-urls";
import { isRestarting } from "../../../core/platform/updates/reload";
import { type AlbumSteps, installImageGestures } from "./image-gestures";
import { createImageZoom } from "./image-zoom";
import { createViewerPreloader, type Recover } from "./viewer-preloader";

interface StageOptions {
  url: string;
  name: string;
  autoplay: boolean;
  posterUrl: string | null;
  steps: AlbumSteps;
  onRecover: Recover;
  /** Aborted when the dialog leaves the screen. */
  signal: AbortSignal;
}

interface Stage {
  content: Child[];
  /** For the header. */
  controls?: HTMLElement[];
}

function renderImage({ url, name, steps, onRecover, signal }: StageOptions): Stage {
  // A large photo would hold up the screen. What may be transparent has a ground, which would flash up before it.
  const decoding = /\.jpe?g$/i.test(name) ? "async" : "sync";
  const image = buildElement("img", { class: "viewer-img", alt: name, decoding, draggable: false });
  const scroller = buildElement("div", { class: "viewer-img-scroll" }, [image]);
  const preloader = createViewerPreloader(onRecover);
  const zoom = createImageZoom(image, scroller);
  installImageGestures(image, scroller, zoom, steps);
  preloader.watch(image, signal);
  function showLoaded(): void {
    image.classList.add("viewer-img-loaded");
    preloader.element.hidden = true;
  }
  image.addEventListener("load", showLoaded);
  setImageSource(image, url);
  // One that was shown before is here already, and would blink if it waited for its "load".
  if (image.complete && image.naturalWidth > 0) showLoaded();
  return { content: [scroller, preloader.element], controls: zoom.controls };
}

/** A player that has left the page would go on loading, and could still start. */
function stopWhenClosed(player: HTMLMediaElement, signal: AbortSignal): void {
  signal.addEventListener("abort", () => {
    // The browser's small window would stay, with a frozen picture.
    if (document.pictureInPictureElement === player) document.exitPictureInPicture().catch(() => {});
    player.removeAttribute("src");
    player.load();
  });
}

/** A browser that refuses sound without a fresh click still allows a silent start. */
function startPlayback(video: HTMLVideoElement, signal: AbortSignal): void {
  video.play().catch((error: unknown) => {
    const wasInterrupted = error instanceof DOMException && error.name === "AbortError";
    if (wasInterrupted || signal.aborted) return;
    video.muted = true;
    // Refused even without sound, the video waits for its play button.
    video.play().catch(() => {});
  });
}

function renderVideo({ url, autoplay, posterUrl, onRecover, signal }: StageOptions): Stage {
  const video = buildElement("video", {
    class: "viewer-video",
    controls: "",
    playsinline: "",
    preload: autoplay ? "auto" : "metadata",
    poster: posterUrl,
    "data-allow-audio": 1,
    src: url,
  });
  const preloader = createViewerPreloader(onRecover);
  preloader.element.hidden = true;
  preloader.watch(video, signal);
  stopWhenClosed(video, signal);
  if (autoplay) startPlayback(video, signal);
  return { content: [video, preloader.element] };
}

function renderAudio({ url, signal }: StageOptions): Stage {
  const audio = buildElement("audio", { class: "viewer-audio", controls: "", preload: "metadata", src: url });
  stopWhenClosed(audio, signal);
  return { content: [audio] };
}

function renderMarkedLine(className: string, mark: string, text: string): HTMLElement {
  return buildElement("div", { class: className }, [
    buildElement("span", { class: "chip", "aria-hidden": true }, [mark]),
    buildElement("span", {}, [text]),
  ]);
}

/**
 * Browsers follow a document's links in the app's own tab, where that ends the session. The user is asked while the mouse is
 * over the document, and after a tap or a key has led into it.
 */
function confirmLeavingFrom(frame: HTMLElement, signal: AbortSignal): void {
  const isUnderMouse = () => frame.matches(":hover");
  let wasEnteredByMouse = true;

  function noteEntry(): void {
    wasEnteredByMouse = isUnderMouse();
  }

  function askUser(event: BeforeUnloadEvent): void {
    const isInUse = isUnderMouse() || (document.activeElement === frame && !wasEnteredByMouse);
    if (isInUse && !isRestarting()) event.returnValue = true;
  }

  window.addEventListener("blur", noteEntry, { signal });
  window.addEventListener("beforeunload", askUser, { signal });
}

/** A frame runs whatever it is given on our origin, so it gets only bytes that we have typed as PDF ourselves. */
function renderPdf({ url, name, signal }: StageOptions): Stage {
  const bytes = blobOfObjectUrl(url);
  const src = bytes && createObjectUrl(bytes, "application/pdf");
  signal.addEventListener("abort", () => releaseObjectUrl(src));
  const frame = src && buildElement("iframe", { class: "viewer-pdf-frame", title: name, src });
  if (frame) confirmLeavingFrom(frame, signal);
  return {
    content: [
      frame,
      renderMarkedLine("viewer-pdf-fallback", "PDF", "Если PDF не открылся в браузере, скачайте файл ниже."),
    ],
  };
}

const STAGES = {
  image: renderImage,
  video: renderVideo,
  audio: renderAudio,
  pdf: renderPdf,
  file: ({ name }: StageOptions): Stage => ({ content: [renderMarkedLine("viewer-file", "FILE", name)] }),
};

export function stageKindOf({ name, mime }: FileMeta): keyof typeof STAGES {
  const kind = detectFileKind(name, mime);
  return kind === "file" && isPdfFile(name, mime) && hasPdfReader() ? "pdf" : kind;
}

export function renderStage(kind: keyof typeof STAGES, options: StageOptions): Stage {
  return STAGES[kind](options);
}

export function renderUnsafeStage(): Stage {
  return { content: [buildElement("div", { class: "viewer-empty" }, ["Не удалось открыть файл: небезопасный URL"])] };
}
