import { type ChatMessage, serverMessageId } from "../../core/model/message";

/**
 * The chat's newest lines, and all older ones that the server could not send back: the user's own that wait or have
 * failed. Their text or photo exists nowhere else.
 */
export function newestLines(lines: ChatMessage[], count: number): ChatMessage[] {
  const start = lines.length - count;
  const isKept = (line: ChatMessage, index: number) =>
    index >= start || (line.kind === "out" && serverMessageId(line) === null);
  return lines.every(isKept) ? lines : lines.filter(isKept);
}
