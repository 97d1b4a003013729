import { lowerCaseMime } from "../../core/format/files/file-kind";
import { requireConnected, requireThat } from "../../core/guards";
import { canAskServer } from "../../core/model/state/account/online";
import { getSelectedTarget } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";
import type { OpenFileSendModal } from "./file-send-modal";
import { requireChat } from "./require-chat";

const DRAG_CLASS = "composer-drag";
const EXTENSION_BY_SUBTYPE = new Map([
  ["jpeg", "jpg"],
  ["x-icon", "ico"],
]);

interface ComposerFileDropOptions {
  store: Store;
  input: HTMLElement;
  inputWrap: HTMLElement;
  openFileSendModal: OpenFileSendModal;
}

export function nameClipboardFile(file: File): File {
  if (file.name.trim()) return file;
  const subtype = /\/([^+;]+)/.exec(lowerCaseMime(file.type))?.[1];
  const extension = subtype ? `.${EXTENSION_BY_SUBTYPE.get(subtype) ?? subtype}` : "";
  const { type, lastModified } = file;
  return new File([file], `clipboard-${Date.now()}${extension}`, { type, lastModified: lastModified || Date.now() });
}

/** Browsers hand a folder over as a file too, but one that cannot be read. */
const isFolder = (item: DataTransferItem) => item.webkitGetAsEntry()?.isDirectory === true;

function readItems({ items }: DataTransfer): File[] {
  return [...items].flatMap((item) => (isFolder(item) ? [] : (item.getAsFile() ?? [])));
}

/** Text editors put a zero-width space beside a picture, and those of Apple's systems U+FFFC in its place. */
const READABLE = /[^\s\u200b\ufffc]/;

/** Office programs add a picture to copied text. A copied picture may have plain text too, but none in its markup. */
function holdsText(data: DataTransfer): boolean {
  const { body } = new DOMParser().parseFromString(data.getData("text/html"), "text/html");
  return READABLE.test(body.textContent) && READABLE.test(data.getData("text/plain"));
}

/** Some browsers list a copied picture only among the items. */
function readClipboardFiles(data: DataTransfer): File[] {
  const files = data.files.length > 0 ? [...data.files] : readItems(data);
  return files.length > 0 && holdsText(data) ? [] : files.map(nameClipboardFile);
}

/** Until the drop, a drag shows only the types of what it carries. */
function dragDataHasFiles(data: DataTransfer | null): data is DataTransfer {
  return data !== null && (data.files.length > 0 || data.types.includes("Files"));
}

/** Firefox and Safari would open in place of the app what no field takes, and everything unsent would be gone. */
function refuseStrayDrop(event: DragEvent): void {
  const { dataTransfer: data, target } = event;
  if (event.defaultPrevented || !data) return;
  const takers = dragDataHasFiles(data) ? "[type=file]" : ":read-write:not([type^=date])";
  if (target instanceof Element && target.matches(takers) && ![...data.items].some(isFolder)) return;
  event.preventDefault();
  data.dropEffect = "none";
}

/** Files pasted into the composer or dropped on it. */
export function createComposerFileDropFeature({ store, input, inputWrap, openFileSendModal }: ComposerFileDropOptions) {
  /** Every child that the drag crosses reports an entry and a leave of its own. */
  let dragDepth = 0;

  function setDragDepth(depth: number): void {
    dragDepth = Math.max(0, depth);
    inputWrap.classList.toggle(DRAG_CLASS, dragDepth > 0);
  }

  function offerFiles(files: File[]): void {
    const allowed =
      requireConnected(store) &&
      requireThat(store, canAskServer(store.get()), "Нажмите «Войти», чтобы отправлять файлы") &&
      requireChat(store);
    const target = allowed && getSelectedTarget(store.get());
    if (target) openFileSendModal(files, target);
  }

  function onPaste(event: ClipboardEvent): void {
    const files = event.clipboardData ? readClipboardFiles(event.clipboardData) : [];
    if (files.length === 0) return;
    event.preventDefault();
    offerFiles(files);
  }

  function onFileDrag(type: "dragenter" | "dragover" | "drop", handle: (data: DataTransfer) => void): void {
    inputWrap.addEventListener(type, (event) => {
      if (!dragDataHasFiles(event.dataTransfer)) return;
      event.preventDefault();
      handle(event.dataTransfer);
    });
  }

  function bind(): void {
    input.addEventListener("paste", onPaste);
    onFileDrag("dragenter", () => setDragDepth(dragDepth + 1));
    onFileDrag("dragover", (data) => {
      data.dropEffect = "copy";
      inputWrap.classList.add(DRAG_CLASS);
    });
    inputWrap.addEventListener("dragleave", () => setDragDepth(dragDepth - 1));
    onFileDrag("drop", (data) => {
      setDragDepth(0);
      const files = readItems(data);
      if (files.length > 0) offerFiles(files);
    });
    window.addEventListener("dragover", refuseStrayDrop);
    window.addEventListener("drop", refuseStrayDrop);
  }

  return { bind };
}
