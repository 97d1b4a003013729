import type { GatewayMessage, OutgoingFrame, SendTag } from "../../core/model/frames/gateway-message";
import { asList, asNumber, asOneOf, asRecord, asText, isRecord, type UnknownRecord } from "../../core/readers";
import { openTabChannel } from "../tab-channel";
import type { ConnectionStatus } from "./gateway";
import { readGatewayMessage } from "./inbound-frame";

const CHANNEL_NAME = "tolvira_gateway_bus_v1";

export type GatewayBusMessage =
  // From the leader. "hello" is its heartbeat; `sender` is the tab that a chat message belongs to.
  | ({ t: "hello" | "status" } & ConnectionStatus)
  | { t: "msg"; msg: GatewayMessage }
  // The server's greeting, for a tab that was not there to hear it.
  | { t: "welcome"; joiner: string; msg: GatewayMessage }
  | { t: "written" | "unwritten"; tag: SendTag; sender: string }
  | { t: "unanswered"; joiner: string; tags: SendTag[] }
  | { t: "backlog"; asker: string; bytes: number }
  // From a follower. With a "claim", a visible, signed-in tab asks for the lead.
  | { t: "connect" | "ask_backlog" | "claim" }
  | { t: "send"; payload: OutgoingFrame; tag?: SendTag }
  // From any tab.
  | { t: "logout"; userId: string };

/** The channel over which the tabs share one socket. */
export function openGatewayBus(pageId: string, onPost: (message: GatewayBusMessage, from: string) => void) {
  const channel = openTabChannel(CHANNEL_NAME, (data) => {
    const post = asRecord(data);
    const from = asText(post.from);
    const message = from && from !== pageId && readBusMessage(post);
    if (message) onPost(message, from);
  });

  return {
    post: (message: GatewayBusMessage): boolean => channel.post({ ...message, from: pageId, ts: Date.now() }),
    close: channel.close,
  };
}

export type GatewayBus = ReturnType<typeof openGatewayBus>;

function readBusMessage(post: UnknownRecord): GatewayBusMessage | null {
  const { t } = post;
  switch (t) {
    case "hello":
    case "status": {
      const conn = asOneOf(post.conn, ["connecting", "connected", "disconnected"]);
      const detail = asText(post.detail);
      return conn && { t, conn, ...(detail && { detail }) };
    }
    case "msg": {
      const msg = readGatewayMessage(post.msg);
      return msg && { t, msg };
    }
    case "welcome": {
      const msg = readGatewayMessage(post.msg);
      return msg && { t, joiner: asText(post.joiner), msg };
    }
    case "written":
    case "unwritten": {
      const tag = readSendTag(post.tag);
      return tag ? { t, tag, sender: asText(post.sender) } : null;
    }
    case "unanswered":
      return { t, joiner: asText(post.joiner), tags: asList(post.tags).flatMap((tag) => readSendTag(tag) ?? []) };
    case "backlog":
      return { t, asker: asText(post.asker), bytes: asNumber(post.bytes) ?? 0 };
    case "connect":
    case "ask_backlog":
    case "claim":
      return { t };
    case "send":
      return isOutgoingFrame(post.payload) ? { t, payload: post.payload, tag: readSendTag(post.tag) } : null;
    case "logout":
      return { t, userId: asText(post.userId) };
    default:
      return null;
  }
}

/** The leader only passes a follower's frame on; judging its fields is the server's business. */
function isOutgoingFrame(value: unknown): value is OutgoingFrame {
  return isRecord(value) && typeof value.type === "string";
}

function readSendTag(value: unknown): SendTag | undefined {
  const record = asRecord(value);
  const tag = { localId: asText(record.localId), chatKey: asText(record.chatKey) };
  return tag.localId && tag.chatKey ? tag : undefined;
}
