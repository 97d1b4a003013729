import { buildElement } from "../../core/dom/build-element";
import { fileKindLabel } from "../../core/format/files/file-badge";
import type { MediaKind } from "../../core/format/files/file-kind";
import { shortenFileName } from "../../core/format/files/file-name";
import { formatFileSize } from "../../core/format/files/file-size";
import type { FileMeta } from "../../core/model/files";

/** Stands where a picture is still missing, and stays when there is none to show: then it must say what the file is. */
export function renderMediaPlaceholder({ name, size }: Pick<FileMeta, "name" | "size">, kind: MediaKind): HTMLElement {
  return buildElement("div", { class: "chat-file-placeholder", "aria-hidden": true }, [
    fileKindLabel(kind),
    name && buildElement("span", { class: "chat-file-placeholder-name" }, [shortenFileName(name).display]),
    size > 0 && buildElement("span", {}, [formatFileSize(size)]),
  ]);
}
