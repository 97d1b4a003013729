import type { GatewayMessage } from "../../src/core/model/frames/gateway-message";
import { asList, asNumber, asRecord, asText } from "../../src/core/readers";

/** Something that a server may do differently from the one in `dev/gateway/`. */
export interface Liberty {
  /** What the server makes of a frame from the client. */
  hears?: (frame: GatewayMessage) => GatewayMessage;
  /** What the server sends in place of a frame. */
  says?: (frame: GatewayMessage) => GatewayMessage;
  /** The types of frames that come later than what the server sends after them. */
  late?: readonly string[];
  /** The types of frames that come twice. */
  twice?: readonly string[];
}

const PAGE_ROWS = 30;
const HOUR_SECONDS = 3600;

/** The fields that hold a time, with their units in one second. */
const TIMES = new Map([
  ["ts", 1],
  ["edited_ts", 1],
  ["last_ts", 1],
  ["issued_at", 1],
  ["last_used_at", 1],
  ["expires_at", 1],
  ["last_seen_at", 1000],
]);

/** The server's clock is that much ahead of the device's. */
function clockAhead(seconds: number): Liberty {
  const shift = (name: string, value: unknown) =>
    typeof value === "number" ? value + seconds * (TIMES.get(name) ?? 0) : value;
  return { says: (frame) => JSON.parse(JSON.stringify(frame), shift) };
}

const fastClock = clockAhead(3 * HOUR_SECONDS);
const slowClock = clockAhead(-HOUR_SECONDS);
export const CLOCKS = [fastClock, slowClock];

/** The server leaves these fields out, by the type of the frame. */
function without(fieldsByType: Record<string, readonly string[]>): Liberty {
  return {
    says(frame) {
      const omitted = (fieldsByType[frame.type] ?? []).map((name) => [name, undefined]);
      return { ...frame, ...Object.fromEntries(omitted) };
    },
  };
}

function forTypes(types: readonly string[], change: (frame: GatewayMessage) => object) {
  return (frame: GatewayMessage): GatewayMessage =>
    types.includes(frame.type) ? { ...frame, ...change(frame) } : frame;
}

const NULLABLE = ["id", "room", "to", "reply", "forward", "attachment", "since_id", "before_id", "has_more", "mime"];

const roomWithoutLists = (room: unknown) => ({ ...asRecord(room), members: undefined, post_banned: undefined });

/** All liberties by name. The client works with each of them, and with any number together. */
export const LIBERTIES: Record<string, Liberty> = {
  "a fast clock": fastClock,
  "a slow clock": slowClock,

  "answers without ids": without({
    message_delivered: ["id"],
    message_queued: ["id"],
    file_offer_result: ["local_id", "msg_id"],
  }),

  "messages without ids": without({ message: ["id"], file_offer: ["msg_id"] }),

  "pages without bounds": without({ history_result: ["since_id", "has_more", "deleted_ids", "read_up_to_id"] }),

  "short pages": {
    hears: forTypes(["history"], ({ limit }) => ({ limit: Math.min(asNumber(limit) ?? PAGE_ROWS, PAGE_ROWS) })),
  },

  "the newest of many news": {
    says: forTypes(["history_result"], ({ since_id, rows }) =>
      since_id ? { rows: asList(rows).slice(-PAGE_ROWS) } : {},
    ),
  },

  "rows from new to old": { says: forTypes(["history_result"], ({ rows }) => ({ rows: asList(rows).toReversed() })) },

  "tidied texts": {
    hears: forTypes(["send"], ({ text }) => ({ text: asText(text).normalize("NFC").replace(/\s+/g, " ") })),
  },

  "uploads through the socket": { hears: forTypes(["file_offer"], () => ({ transport: undefined })) },

  "downloads through the socket": { hears: forTypes(["file_get", "file_accept"], () => ({ transport: undefined })) },

  "bare files": without({
    file_offer: ["mime"],
    file_download_begin: ["mime"],
    file_url: ["name", "size", "mime", "sha256", "media_w", "media_h", "thumb_url"],
  }),

  "bare contacts": {
    says: forTypes(["roster_full"], ({ friends }) => ({
      type: "roster",
      friends,
      pending_in: undefined,
      top_peers: undefined,
    })),
  },

  "rooms without members": {
    says(frame) {
      const { type, group, board, groups, boards } = frame;
      if (!/^(group|board)(s|_added|_updated)$/.test(type)) return frame;
      return {
        type,
        group: group && roomWithoutLists(group),
        board: board && roomWithoutLists(board),
        groups: groups && asList(groups).map(roomWithoutLists),
        boards: boards && asList(boards).map(roomWithoutLists),
      };
    },
  },

  "null for nothing": {
    says: forTypes(["message", "message_delivered", "history_result", "file_offer", "file_url"], (frame) =>
      Object.fromEntries(NULLABLE.map((name) => [name, frame[name] ?? null])),
    ),
  },

  "refused previews": { hears: forTypes(["history"], ({ preview }) => (preview ? { peer: "", room: undefined } : {})) },

  "frames that come twice": {
    twice: ["history_result", "roster_full", "group_added", "authz_request", "file_offer_result"],
  },

  "late answers to messages": { late: ["message_delivered", "message_queued", "message_blocked", "error"] },
  "late pages": { late: ["history_result"] },
  "a late welcome": { late: ["auth_ok"] },
  "late answers to calls": { late: ["call_create_result"] },
  "late answers about files": { late: ["file_offer_result", "file_url", "file_error"] },
};
