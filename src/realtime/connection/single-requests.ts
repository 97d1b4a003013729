import type { GatewayMessage, OutgoingFrame, Send } from "../../core/model/frames/gateway-message";

/**
 * Requests that must not be made twice: the server would make two things of them, or refuse the second.
 * The fields tell two requests of one type apart. Whatever else a form holds may have been changed since the
 * first click, and still waits for the answer.
 */
const TELLING_FIELDS: { [Type in OutgoingFrame["type"]]?: string[] } = {
  auth: [],
  authz_cancel: ["peer"],
  authz_request: ["to"],
  board_add: ["board_id", "members"],
  board_create: [],
  board_invite: ["board_id", "members"],
  board_join: ["board_id"],
  board_remove: ["board_id", "members"],
  group_add: ["group_id", "members"],
  group_create: [],
  group_join_request: ["group_id"],
  group_remove: ["group_id", "members"],
  register: [],
  sessions_logout_others: [],
};

const ANSWER_SUFFIX = /_(ok|fail|result)$/;

/** However often a button is clicked, its request is made once until the server has answered. */
export function createSingleRequests(send: Send) {
  /** The type of each request that awaits its answer. */
  const awaiting = new Map<string, string>();

  const sendOnce: Send = (frame, tag) => {
    const { type } = frame;
    const fields = TELLING_FIELDS[type];
    if (!fields) return send(frame, tag);
    const request = JSON.stringify(frame, ["type", ...fields]);
    const isUnderWay = awaiting.has(request) || send(frame, tag);
    if (isUnderWay) awaiting.set(request, type);
    return isUnderWay;
  };

  /** An "error" names no request, so it may be the answer to any. */
  function noteAnswer({ type }: GatewayMessage): void {
    const answered = type.replace(ANSWER_SUFFIX, "");
    for (const [request, awaited] of awaiting) {
      if (type === "error" || awaited === answered) awaiting.delete(request);
    }
  }

  return { send: sendOnce, noteAnswer, forgetAll: (): void => awaiting.clear() };
}
