import { getUserAgent, isCoarsePointerUi, isIosDevice } from "../../core/platform/device/device-traits";
import { MIB } from "../../core/units";

export const FILE_UNREADABLE = "Файл не читается";
const MAX_COPIED_BYTES = 64 * MIB;
/** How many files are copied side by side. One that is slow to come from a cloud must not hold back all the others. */
const MAX_COPYING = 4;

/** What to read in place of a chosen file, or the promise of that; null when the file cannot be read. */
const copies = new WeakMap<File, File | null | Promise<File | null>>();

/** Also an Android tablet with a mouse. */
const isPhone = () => isCoarsePointerUi() || /android/i.test(getUserAgent());

/** Which of the files that were chosen together are copied. */
export function filesToCopy(files: readonly File[]): File[] {
  // iPhones hand over a copy already, and would hold another one in memory.
  if (isIosDevice()) return [];
  let room = MAX_COPIED_BYTES;
  return files.filter(({ size }) => {
    const fits = size <= room;
    // Computers hold all the copies in memory. Phones put them on the disk, and may be unable to send a file without one.
    if (fits && !isPhone()) room -= size;
    return fits;
  });
}

/** False for a file that has changed since it was chosen, has gone, or lies on a drive that is out of reach. */
export function canStillBeRead(bytes: Blob): Promise<boolean> {
  const reading = bytes.slice(0, 1).arrayBuffer();
  return reading.then(
    () => true,
    () => false,
  );
}

async function copyFile(file: File): Promise<File | null> {
  const { name, type, lastModified } = file;
  try {
    // Without the stream, some browsers would only refer to the file again.
    return new File([await new Response(file.stream()).blob()], name, { type, lastModified });
  } catch {
    // There may only be no room for a copy.
    return (await canStillBeRead(file)) ? file : null;
  }
}

/**
 * Copies chosen files, since a document that is saved again before it has been sent arrives damaged or not at all. And
 * Android lets a file from the cloud be read only once, from its first byte to its last (Chromium bug 40123366): there,
 * nothing else may read a file before its copy is made.
 */
export function copyChosenFiles(files: readonly File[], isWanted = () => true): void {
  const turns: Promise<unknown>[] = [];
  for (const file of filesToCopy(files)) {
    // A phone may read no file twice. A computer may reach one by now that it could not read before.
    if (isPhone() ? copies.has(file) : copies.get(file)) continue;
    const copying = Promise.resolve(turns.at(-MAX_COPYING)).then(() => (isWanted() ? copyFile(file) : file));
    if (isPhone()) copies.set(file, copying);
    turns.push(copying.then((copy) => copies.set(file, copy)));
  }
}

export function copyOf(file: File): File | null | Promise<File | null> {
  const copy = copies.get(file);
  return copy === undefined ? file : copy;
}
