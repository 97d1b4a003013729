import type { GatewayMessage, OutgoingFrame, SendTag } from "../../core/model/frames/gateway-message";
import type { ConnectionStatus, HiddenNeed, SocketListener } from "./gateway";
import type { GatewayBus } from "./gateway-bus";
import { GatewayClient } from "./gateway-client";
import { createSendQueue } from "./send-queue";

const HEARTBEAT_MS = 2000;
const QUEUE_LIMIT = 128;

interface LeaderOptions {
  url: string;
  pageId: string;
  bus: GatewayBus;
  listener: SocketListener;
  /** The tab's own set, which may change at any time. */
  hiddenNeeds: Set<HiddenNeed>;
}

/**
 * One term of a tab as the owner of the socket. Each event goes on the bus before this tab reacts to it:
 * a reaction may write to the socket, and the followers must hear of the two in the order they happened.
 */
export function startSocketLeader({ url, pageId, bus, listener, hiddenNeeds }: LeaderOptions) {
  const queue = createSendQueue(QUEUE_LIMIT);
  let status: ConnectionStatus = { conn: "connecting" };
  let welcome: GatewayMessage | null = null;
  let resigned = false;

  const listenAndShare: SocketListener = {
    onMessage(msg) {
      if (resigned) return;
      if (msg.type === "welcome") welcome = msg;
      bus.post({ t: "msg", msg });
      listener.onMessage(msg);
    },
    onStatus(next) {
      // The socket reports its close some time after this tab has given up the lead. By then another tab may lead, and
      // its connection must not be reported as lost.
      if (resigned) return;
      report(next);
      if (next.conn === "connected") queue.flush((frame) => client.send(frame));
    },
    onSendWritten: listener.onSendWritten,
  };
  const client = new GatewayClient(url, listenAndShare, hiddenNeeds);

  const postStatus = () => bus.post({ t: "status", ...status });
  const postWelcome = (joiner: string) => welcome && bus.post({ t: "welcome", joiner, msg: welcome });
  const postHello = () => bus.post({ t: "hello", ...status });
  const heartbeat = setInterval(postHello, HEARTBEAT_MS);
  postStatus();
  postHello();

  function report(next: ConnectionStatus): void {
    status = next;
    postStatus();
    listener.onStatus(next);
  }

  /** Writes a frame of the tab `sender`. Most refused frames wait for the next connection. */
  function write(frame: OutgoingFrame, tag?: SendTag, sender = pageId): boolean {
    const written = client.send(frame);
    if (!written) queue.add(frame, sender === pageId);
    if (!tag) return written;

    bus.post({ t: written ? "written" : "unwritten", tag, sender });
    if (written) listener.onSendWritten({ ...tag, own: sender === pageId });
    return written;
  }

  /** What still waits was meant for the user who has left. */
  function endAccount(): void {
    queue.clear();
    client.renew();
  }

  function resign(): void {
    resigned = true;
    clearInterval(heartbeat);
    client.close();
    report({ conn: "disconnected", detail: "handoff" });
  }

  return {
    connect: () => client.connect(),
    getBufferedAmount: () => client.getBufferedAmount(),
    write,
    postStatus,
    postWelcome,
    endAccount,
    resign,
  };
}

export type SocketLeader = ReturnType<typeof startSocketLeader>;
