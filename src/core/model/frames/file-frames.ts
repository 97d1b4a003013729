/*
 * Types the requests that move files: an offer names its recipient and carries a local id, while
 * the others refer to the file by `file_id`.
 */
import type { Recipient } from "./message-frames";

/** Without a transport the bytes travel inside the socket, as base64 chunks. */
type Transport = { transport?: "http" };

type NewFile = {
  local_id: string;
  name: string;
  size: number;
  mime?: string;
  text?: string;
};

/**
 * `Recipient` takes either `to` or `room`, so an offer with both does not compile.
 */
export type FileFrame =
  | ({ type: "file_offer" } & NewFile & Transport & Recipient)
  | { type: "file_chunk"; file_id: string; seq: number; data: string }
  | { type: "file_upload_complete"; file_id: string }
  | ({ type: "file_accept"; file_id: string } & Transport)
  | { type: "file_reject"; file_id: string }
  | ({ type: "file_get"; file_id: string } & Transport)
  | { type: "file_downloaded"; file_id: string };
