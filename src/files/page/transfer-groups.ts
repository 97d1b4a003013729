/*
 * Splits the transfer list into runs for the transfers card and words the title of each run. It
 * goes through the list once and looks only at the latest group, so the order matters: keys A, B,
 * A give three groups, not two.
 */
import { transferTimeFromLocalId } from "../../core/format/files/transfer-time";
import { type FileTransfer, UNKNOWN_PEER } from "../../core/model/files";

const GROUP_GAP_MS = 120_000;

export interface TransferGroup extends Pick<FileTransfer, "direction" | "peer" | "room"> {
  key: string;
  /** When its first dated transfer began; 0 when none is dated. */
  ts: number;
  items: FileTransfer[];
}

function transferGroupKey({ direction, room, peer }: FileTransfer): string {
  // In a room the peer does not count, so files from several people there can share one group.
  return room ? `${direction}:room:${room}` : `${direction}:peer:${peer}`;
}

/** Neighbours in the list that went the same way at about the same time. */
export function groupTransfers(transfers: readonly FileTransfer[]): TransferGroup[] {
  const groups: TransferGroup[] = [];
  let lastKnownTs = 0;
  for (const transfer of transfers) {
    const { direction, peer, room } = transfer;
    const ts = transferTimeFromLocalId(transfer.localId);
    const key = transferGroupKey(transfer);
    const current = groups.at(-1);
    // The gap is measured from the last dated transfer, not from the first of the group. Times of
    // 0, 100 and 200 seconds make one group, although its ends are 200 seconds apart. An undated
    // transfer has time 0 and joins on its key alone.
    if (current?.key === key && (!ts || !lastKnownTs || Math.abs(ts - lastKnownTs) <= GROUP_GAP_MS)) {
      current.items.push(transfer);
      current.ts ||= ts;
      lastKnownTs = ts || lastKnownTs;
    } else {
      groups.push({ key, ts, direction, peer: peer || UNKNOWN_PEER, room, items: [transfer] });
      // Taken over even when 0, so that the time of the previous group is not compared with the
      // next transfer.
      lastKnownTs = ts;
    }
  }
  return groups;
}

export function transferGroupTitle({ direction, items: { length } }: TransferGroup): string {
  const plural = length < 5 ? "файла" : "файлов";
  return `${direction === "out" ? "Отправлено" : "Получено"} · ${length} ${length === 1 ? "файл" : plural}`;
}
