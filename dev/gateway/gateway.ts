import { mkdirSync } from "node:fs";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { type WebSocket, WebSocketServer } from "ws";
import type { GatewayMessage } from "../../src/core/model/frames/gateway-message";
import { asRecord, asText, parseJson } from "../../src/core/readers";
import { loadDatabase, saveDatabase } from "./data/database";
import { createFileShelf } from "./data/file-shelf";
import { createRoutes } from "./http/routes";
import { openConnection } from "./socket/connection";
import type { Client, Hub } from "./socket/hub";

const FRAME_MAX_BYTES = 2 * 1024 * 1024;
/** Far more than the client's frames need. A value nested without end could be neither saved nor sent on. */
const FRAME_MAX_DEPTH = 32;
const SAVE_DELAY_MS = 1000;

type PassOn = (frame: GatewayMessage) => void;

/** Lets tests watch, change and disturb the traffic. Whatever is not passed on is lost. */
export interface Wiretap {
  admitsSocket: () => boolean;
  fromClient: (client: Client, frame: GatewayMessage, passOn: PassOn) => void;
  toClient: (client: Client, frame: GatewayMessage, passOn: PassOn) => void;
  request: (response: ServerResponse, passOn: () => void) => void;
}

const NO_WIRETAP: Wiretap = {
  admitsSocket: () => true,
  fromClient: (_client, frame, passOn) => passOn(frame),
  toClient: (_client, frame, passOn) => passOn(frame),
  request: (_response, passOn) => passOn(),
};

interface GatewayOptions {
  dataDir: string;
  /** The built app. */
  siteDir: string;
  wiretap?: Wiretap;
}

function isNestedWithin(levels: number, value: unknown): boolean {
  if (typeof value !== "object" || value === null) return true;
  return levels > 0 && Object.values(value).every((inner) => isNestedWithin(levels - 1, inner));
}

/** An HTTP server on the loopback interface; port 0 takes a free one. */
export function listenOnLoopback(port: number): Promise<{ server: Server; port: number }> {
  const server = createServer();
  return new Promise((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, "127.0.0.1", () => resolve({ server, port: (server.address() as AddressInfo).port }));
  });
}

/** Runs a gateway on the server until it is closed. The server can then take another one. */
export function attachGateway(server: Server, { dataDir, siteDir, wiretap = NO_WIRETAP }: GatewayOptions) {
  mkdirSync(dataDir, { recursive: true });
  const db = loadDatabase(dataDir);
  const shelf = createFileShelf(dataDir, db);
  const hub: Hub = { db, shelf, siteDir, clients: new Set(), grants: new Map(), calls: new Map() };
  const route = createRoutes(hub);
  const sockets = new WebSocketServer({
    server,
    path: "/ws",
    maxPayload: FRAME_MAX_BYTES,
    // Node unpacks frames side by side. So a text that came on a closed socket could be stored only after the next one has
    // looked for it in the history, and would be sent again.
    perMessageDeflate: false,
    verifyClient: () => wiretap.admitsSocket(),
  });
  const closings = new Set<Promise<void>>();
  let saveTimer: NodeJS.Timeout | undefined;

  function save(): void {
    clearTimeout(saveTimer);
    saveTimer = undefined;
    saveDatabase(dataDir, db);
  }

  function saveSoon(): void {
    saveTimer ??= setTimeout(save, SAVE_DELAY_MS);
  }

  function onSocket(socket: WebSocket, { headers }: IncomingMessage): void {
    // Behind a proxy, only the page tells that it takes HTTPS to get here.
    const secureOrigin = `https://${headers.host}`;
    const client: Client = {
      origin: headers.origin === secureOrigin ? secureOrigin : `http://${headers.host}`,
      userAgent: headers["user-agent"] ?? null,
      session: null,
      write: (frame) => wiretap.toClient(client, frame, (passed) => socket.send(JSON.stringify(passed))),
      drop: () => socket.terminate(),
    };
    const connection = openConnection(hub, client);
    socket.on("message", (data) => {
      const value = parseJson(String(data));
      const fields = asRecord(isNestedWithin(FRAME_MAX_DEPTH, value) ? value : null);
      wiretap.fromClient(client, { ...fields, type: asText(fields.type) }, (frame) => {
        const handled = connection.receive(frame);
        if (frame.type !== "ping") void handled.then(saveSoon);
      });
    });
    socket.on("error", client.drop);
    const closing = new Promise((resolve) => socket.once("close", resolve)).then(connection.close);
    closings.add(closing);
    void closing.then(() => closings.delete(closing));
  }

  function onRequest(request: IncomingMessage, response: ServerResponse): void {
    // What fails here is the network, mostly a client that hung up in the middle of a transfer.
    wiretap.request(response, () => void route(request, response).catch(() => response.destroy()));
  }

  async function close(): Promise<void> {
    server.off("request", onRequest);
    server.closeAllConnections();
    for (const socket of sockets.clients) socket.terminate();
    sockets.close();
    await Promise.all(closings);
    save();
  }

  sockets.on("connection", onSocket);
  server.on("request", onRequest);
  return { hub, save, close };
}
