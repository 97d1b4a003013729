import type { GatewayMessage } from "../../../src/core/model/frames/gateway-message";
import type { FileShelf } from "../data/file-shelf";
import type { Database, Session, StoredFile } from "../data/records";

/** One connection. */
export interface Client {
  /** The gateway's address as this client reaches it; file URLs are built on it. */
  origin: string;
  userAgent: string | null;
  session: Session | null;
  write: (frame: GatewayMessage) => void;
  drop: () => void;
}

/** The right to use one file URL. */
export interface Grant {
  token: string;
  purpose: "upload" | "download" | "thumbnail";
  file: StoredFile;
}

export interface Call {
  id: string;
  callerId: string;
  isGroup: boolean;
  /** Those who are in the call, the caller among them. */
  joined: Set<string>;
  ringing: Set<string>;
  ringTimer: NodeJS.Timeout;
}

/** What all connections of one gateway share. */
export interface Hub {
  db: Database;
  shelf: FileShelf;
  siteDir: string;
  clients: Set<Client>;
  /** By the path of the URL. */
  grants: Map<string, Grant>;
  calls: Map<string, Call>;
}

export function clientsOf(hub: Hub, userId: string): Client[] {
  return [...hub.clients].filter((client) => client.session?.userId === userId);
}

export const isOnline = (hub: Hub, userId: string) => clientsOf(hub, userId).length > 0;

/** Sends the frame to every connection of these users. */
export function tell(hub: Hub, userIds: string | Set<string>, frame: GatewayMessage): void {
  for (const userId of typeof userIds === "string" ? [userIds] : userIds) {
    for (const client of clientsOf(hub, userId)) client.write(frame);
  }
}
