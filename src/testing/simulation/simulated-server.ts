import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { nowSeconds } from "../../core/platform/clock";
import { asNumber, asText } from "../../core/readers";
import { FakeSocket, stubSockets } from "../fakes/fake-socket";
import { PEER_ID, SELF_ID } from "../messages";

export interface ServerMessage {
  id: number;
  ts: number;
  from: string;
  /** The peer or the room. */
  chat: string;
  text: string;
  frame: GatewayMessage;
}

/** The far end of the tabs' socket. Nothing moves by itself: the test says when frames are served and delivered. */
export function simulateServer() {
  const sockets = stubSockets();
  const messages: ServerMessage[] = [];
  const refusedTexts = new Set<string>();
  const signedOut = new Set<FakeSocket>();
  /** Came after the end of a session that the client had not heard of. */
  const unheardTexts = new Set<string>();
  const faults = {
    refusals: 0,
    down: false,
    peerOnline: true,
    hidesQueuedIds: false,
    clockAheadSeconds: 0,
    /** What a closed socket held can also arrive after the client has looked at the history. */
    isPathSlow: false,
  };
  const now = () => nowSeconds() + faults.clockAheadSeconds;
  let session = { socket: new FakeSocket(), userId: "", answers: [] as GatewayMessage[] };

  function current() {
    const socket = sockets.all.at(-1);
    if (socket && socket !== session.socket) session = { socket, userId: "", answers: [] };
    return session;
  }

  function store(frame: GatewayMessage, from = session.userId): GatewayMessage {
    const { to, room } = frame;
    const text = asText(frame.text);
    if (faults.refusals > 0) {
      refusedTexts.add(text);
      const isBlocked = faults.refusals-- % 2 === 0 && to;
      return isBlocked ? { type: "message_blocked", to } : { type: "error", message: "rate_limited" };
    }
    const id = messages.length + 1;
    messages.push({ id, ts: now(), from, chat: asText(to ?? room), text, frame });
    if (!to || faults.peerOnline) return { type: "message_delivered", to, room, id };
    return { type: "message_queued", to, ...(!faults.hidesQueuedIds && { id }) };
  }

  function historyOf({ peer, room, since_id, before_id, limit }: GatewayMessage): GatewayMessage {
    const isAsked = ({ id }: ServerMessage) => id > (asNumber(since_id) ?? 0) && id < (asNumber(before_id) || Infinity);
    const rows = messages
      .filter((message) => message.from === session.userId && message.chat === (peer ?? room) && isAsked(message))
      .map(({ id, ts, from, text }) => ({ id, ts, from, to: peer, text, delivered: faults.peerOnline }));
    const count = asNumber(limit) ?? rows.length;
    const page = since_id
      ? { since_id, rows: rows.slice(0, count) }
      : { before_id, rows: rows.slice(-count), has_more: rows.length > count };
    return { type: "history_result", peer, room, ...page };
  }

  function end(socket: FakeSocket): void {
    socket.written.length = 0;
    if (socket.readyState === FakeSocket.CLOSING) socket.drop(1005);
  }

  function answer(frame: GatewayMessage): GatewayMessage[] {
    if (frame.type === "auth") {
      session.userId = asText(frame.id);
      signedOut.delete(session.socket);
    }
    if (!session.userId) unheardTexts.add(asText(frame.text));
    if (!session.userId) return [{ type: "error", message: "not_authorized" }];
    if (frame.type === "auth") return [{ type: "auth_ok", id: session.userId }];
    if (frame.type === "send") return [store(frame)];
    // What is still on its way from an earlier socket by now could only double a message.
    for (const socket of sockets.all) if (socket !== session.socket && !faults.isPathSlow) end(socket);
    return frame.type === "history" ? [historyOf(frame)] : [];
  }

  /** Takes in what the client has written; the answers stay on the wire. Gives the number of frames. */
  function serve(count = Infinity): number {
    const { socket, answers } = current();
    if (socket.readyState === FakeSocket.CONNECTING && !faults.down) socket.accept();
    const frames = socket.readyState === FakeSocket.OPEN ? socket.written.splice(0, count) : [];
    answers.push(...frames.flatMap(answer));
    return frames.length;
  }

  function deliver(): number {
    const { socket, answers } = current();
    const frames = socket.readyState === FakeSocket.OPEN ? answers.splice(0) : [];
    for (const frame of frames) socket.push(frame);
    return frames.length;
  }

  /**
   * What was still on its way when its socket closed arrives before the client looks at the history. Nobody
   * hears the answers, but a socket that has signed in since is shown the messages.
   */
  function serveLate(): void {
    const { userId, answers } = current();
    for (const socket of sockets.all) {
      if (socket.readyState <= FakeSocket.OPEN || signedOut.has(socket)) continue;
      for (const frame of socket.written.splice(0)) {
        if (frame.type !== "send") continue;
        const { id } = store(frame, SELF_ID);
        if (userId && id) answers.push({ ...frame, type: "message", id, ts: now(), from: SELF_ID });
      }
      end(socket);
    }
  }

  return {
    messages,
    refusedTexts,
    unheardTexts,
    faults,
    serve,
    deliver,
    serveLate,
    /** Stores a message that the user has sent from elsewhere, and tells nobody. */
    add(text: string, chat = PEER_ID): void {
      const ts = now();
      messages.push({ id: messages.length + 1, ts, from: SELF_ID, chat, text, frame: { type: "send" } });
    },
    /** Whether the message is here, or on its way on some socket. */
    hasReceivedOrMay: (text: string) =>
      [...messages, ...sockets.all.flatMap(({ written }) => written)].some((frame) => frame.text === text),
    texts: () => messages.map(({ text }) => text),
    push: (frame: GatewayMessage) => current().socket.readyState === FakeSocket.OPEN && session.socket.push(frame),
    loseAnswer: () => void current().answers.shift(),
    /** The socket stays open, signed out. */
    endSession(): void {
      current().userId = "";
      signedOut.add(session.socket);
      session.answers.push({ type: "session_replaced" });
    },
    /** Whatever is on the wire, in either direction, is lost. */
    drop: () => current().socket.readyState === FakeSocket.OPEN && session.socket.drop(),
  };
}
