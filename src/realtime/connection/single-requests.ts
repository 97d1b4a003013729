import type { GatewayMessage, OutgoingFrame, Send } from "../../core/model/frames/gateway-message";

/**
 * Requests that must not be made twice: the server would create two groups, say, or refuse the second request.
 * The listed fields tell two requests of one type apart. A form's other fields don't count: a user who changes the new
 * group's name between two clicks still means one group.
 */
const TELLING_FIELDS: { [Type in OutgoingFrame["type"]]?: string[] } = {
  auth: [],
  authz_cancel: ["peer"],
  authz_request: ["to"],
  authz_response: ["peer"],
  board_add: ["board_id", "members"],
  board_create: [],
  board_invite: ["board_id", "members"],
  board_invite_response: ["board_id"],
  board_join: ["board_id"],
  board_remove: ["board_id", "members"],
  group_add: ["group_id", "members"],
  group_create: [],
  group_join_request: ["group_id"],
  group_join_response: ["group_id", "peer"],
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

  /**
   * An "error" does not name its request and may answer any of them. So it frees every button, rather than block one.
   */
  function noteAnswer({ type }: GatewayMessage): void {
    const answered = type.replace(ANSWER_SUFFIX, "");
    for (const [request, awaited] of awaiting) {
      if (type === "error" || awaited === answered) awaiting.delete(request);
    }
  }

  return { send: sendOnce, noteAnswer, forgetAll: (): void => awaiting.clear() };
}
