import type { ConnectionState } from "../../core/model/app-state";
import type { GatewayMessage, Send, SendTag } from "../../core/model/frames/gateway-message";

/** "solo" holds a socket of its own; a "leader" shares its socket with the "follower" tabs. */
export type GatewayRole = "solo" | "leader" | "follower";

/** What a page goes on with while it is hidden: a call, the files that it sends, or a text that must wait to go again. */
export type HiddenNeed = "call" | "files" | "texts";

export interface ConnectionStatus {
  conn: ConnectionState;
  detail?: string;
}

/** A chat message that has really been written to the socket. */
interface WrittenSend extends SendTag {
  /** False when it belongs to another tab. */
  own: boolean;
}

/** What happens on the socket. Every tab hears it in the socket's own order. */
export interface SocketListener {
  onMessage(frame: GatewayMessage): void;
  onStatus(status: ConnectionStatus): void;
  /**
   * A message has been written to the socket. The server's answers carry no local id and are matched to the messages by
   * the order of these calls. In the tab that owns the socket, the call comes before `send` returns, or behind the frames
   * that have waited for the app's code.
   */
  onSendWritten(send: WrittenSend): void;
}

export interface GatewayListener extends SocketListener {
  /** This tab's `send` answered true, but the leader could not write the message and has dropped it. */
  onSendFailed(tag: SendTag): void;
  /**
   * The messages that still wait for an answer. The leader passes the list to a tab that joins, which would otherwise
   * give the coming answers to later messages.
   */
  listUnansweredSends(): SendTag[];
  /** The leader's list, for the tab that has joined. It replaces whatever `onSendWritten` has told so far. */
  onUnansweredSends(tags: SendTag[]): void;
  onLogoutElsewhere(userId: string): void;
  onRole(role: GatewayRole): void;
}

export interface Gateway {
  /** Harmless while the socket is open or opening. */
  connect(): void;
  send: Send;
  /** Otherwise a hidden page takes no connection. */
  keepWhileHidden(need: HiddenNeed, isNeeded: boolean): void;
  /**
   * Tells the tabs that share the socket that the user has left, and forgets what still waits to be sent. The next account
   * gets a socket of its own.
   */
  announceLogout(userId: string): void;
  /** Stops without reconnecting. */
  close(): void;
  getRole(): GatewayRole;
  /** Bytes that the socket has taken and not yet put on the network; an estimate in a follower tab. */
  getBufferedAmount(): number;
}
