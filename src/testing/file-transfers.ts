/*
 * Builds an incoming file offer; an `id` of `f2` also makes the local id `ft-f2`, unless `fields`
 * sets one.
 */
import type { FileTransfer } from "../core/model/files";

export function fileTransfer(fields: Partial<FileTransfer> = {}): FileTransfer {
  return {
    localId: `ft-${fields.id ?? "f1"}`,
    id: "f1",
    name: "report.pdf",
    size: 10,
    direction: "in",
    peer: "200",
    room: null,
    status: "offering",
    progress: 0,
    ...fields,
  };
}
