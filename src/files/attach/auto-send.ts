const AUTO_SEND_MARKS = ["voice_record", "video_note_record"] as const;

export type AutoSendMark = (typeof AUTO_SEND_MARKS)[number];

/** A marked file goes out as soon as it is handed over, without the send dialog. */
export function markForAutoSend(file: File, mark: AutoSendMark): File {
  return Object.assign(file, { __tolvira_auto_send: mark });
}

export function isMarkedForAutoSend(file: File): boolean {
  return "__tolvira_auto_send" in file && AUTO_SEND_MARKS.some((mark) => mark === file.__tolvira_auto_send);
}
