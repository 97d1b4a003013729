import { cutText } from "../../bounded-text";
import { UNNAMED_FILE } from "../../model/files";

const MAX_WORDS = 4;
const MAX_LENGTH = 25;

/** Cuts a long name but keeps its extension, which says most about the file. */
export function shortenFileName(name: string): { title: string; display: string } {
  const title = name.trim() || UNNAMED_FILE;
  const extension = /.(\.[^.]+)$/s.exec(title)?.[1] ?? "";
  const base = title.slice(0, title.length - extension.length).trim();
  const words = base.split(/[ \t_-]+/).filter(Boolean);
  if (base.length <= MAX_LENGTH && words.length <= MAX_WORDS) return { title, display: title };
  const cut = cutText(base, MAX_LENGTH).trimEnd();
  return { title, display: `${cut.replace(/[\s_-]+$/, "") || cut}…${extension}` };
}
