const HANDLE_PATTERN = /^@\w{3,16}$/;

/** "@" and the handle of a user or a board, or null when too little or too much is left of the text. */
export function normalizeHandle(text: string): string | null {
  const handle = `@${text.toLowerCase().replace(/\W/g, "")}`;
  return HANDLE_PATTERN.test(handle) ? handle : null;
}

export function splitMemberTokens(text: string): string[] {
  return text.split(/[\s,]+/).filter(Boolean);
}

export function normalizeLineBreaks(text: string): string {
  return text.replace(/\r\n?/g, "\n").trim();
}
