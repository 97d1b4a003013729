import { sleep } from "../../../core/async/sleep";
import type { AppState } from "../../../core/model/app-state";
import { isFailedOwnTransfer } from "../../../core/model/files";
import type { ChatMessage, MessageStatus } from "../../../core/model/message";
import { isPageHidden } from "../../../core/platform/tab-probes";
import type { Store } from "../../../core/store";
import { updateOwnLines } from "../../../persistence/outbox/outbox-lines";
import { applyFileTransfersLocal } from "../../../persistence/stores/delivery-state";
import { loadFileTransfersForUser, mergeFileTransfers } from "../../../persistence/stores/file-transfers";

const LOCK_PREFIX = "tolvira_upload:";
/** What a tab has stored just before it frees a lock can reach the others a little later than the lock. */
const STORAGE_LAG_MS = 1000;

function isUnderWay({ fileTransfers }: AppState, localId: string): boolean {
  const record = fileTransfers.find((transfer) => transfer.localId === localId);
  return record?.status === "offering" || record?.status === "uploading";
}

/**
 * Tells the other tabs that this one is busy with a file, from the user's choice until the upload ends. It does so by a
 * lock with the file's name, which the browser frees if the tab ends first. Where pages have no locks, nobody is told.
 */
export async function announceUpload(store: Store, localId: string): Promise<void> {
  const end = () => new Promise<void>((resolve) => store.once((state) => !isUnderWay(state, localId), resolve));
  await navigator.locks?.request(LOCK_PREFIX + localId, end).catch(() => {});
}

function markLine(state: AppState, localId: string, status: MessageStatus): AppState {
  const isWaiting = ({ id, attachment }: ChatMessage) =>
    !id && attachment?.kind === "file" && attachment.localId === localId;
  const mark = (line: ChatMessage) => ({ ...line, status });
  return Object.keys(state.conversations).reduce((next, key) => updateOwnLines(next, key, isWaiting, mark), state);
}

function replaceStatus(state: AppState, localId: string, from: "error" | "uploading", to: "error" | "uploading") {
  const transfers = state.fileTransfers.map((transfer) =>
    transfer.localId === localId && transfer.status === from ? { ...transfer, status: to } : transfer,
  );
  return applyFileTransfersLocal(state, transfers);
}

function withEndedUpload(state: AppState, localId: string): AppState {
  // A stored id means that the server has the file's message, which is about to take the place of the waiting line.
  const isAccepted = loadFileTransfersForUser(state.selfId ?? "").some((each) => each.localId === localId && each.id);
  return replaceStatus(isAccepted ? state : markLine(state, localId, "error"), localId, "uploading", "error");
}

async function showEnd(store: Store, localId: string): Promise<void> {
  await navigator.locks.request(LOCK_PREFIX + localId, () => {});
  await sleep(STORAGE_LAG_MS);
  store.set((state) => withEndedUpload(state, localId));
}

/** Without their records, the files that other tabs have begun to upload since this one signed in would pass for sent. */
function addStoredFailures(store: Store): void {
  const { selfId, fileTransfers } = store.get();
  const failed = loadFileTransfersForUser(selfId ?? "").filter(isFailedOwnTransfer);
  const transfers = mergeFileTransfers(fileTransfers, failed);
  if (transfers !== fileTransfers) store.set((state) => applyFileTransfersLocal(state, transfers));
}

/**
 * A tab that has just signed in, or returned, takes every stored file that is not uploaded for one whose page has ended,
 * and shows it as failed. Here it learns which of them another tab is still busy with, and shows those as being sent
 * until that ends.
 */
async function showUploadsElsewhere(store: Store): Promise<void> {
  const locks = await navigator.locks?.query().catch(() => null);
  if (!locks) return;
  addStoredFailures(store);
  for (const { name = "" } of locks.held ?? []) {
    const localId = name.slice(LOCK_PREFIX.length);
    if (!name.startsWith(LOCK_PREFIX) || isUnderWay(store.get(), localId)) continue;
    store.set((state) => replaceStatus(markLine(state, localId, "sending"), localId, "error", "uploading"));
    void showEnd(store, localId);
  }
}

export function followUploadsElsewhere(store: Store): void {
  function follow(): void {
    if (store.get().authed && !isPageHidden()) void showUploadsElsewhere(store);
  }
  store.watch(({ authed }) => [authed], follow);
  // A tab can return without a new sign-in, if another one has kept the connection.
  document.addEventListener("visibilitychange", follow);
  follow();
}
