import { mkdtempSync, rmSync } from "node:fs";
import type { Server } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Duplex } from "node:stream";
import { expect } from "@playwright/test";
import type { User } from "../../dev/gateway/data/records";
import { createSeeder } from "../../dev/gateway/demo/seeder";
import { attachGateway } from "../../dev/gateway/gateway";
import { openConnection } from "../../dev/gateway/socket/connection";
import { clientsOf, tell } from "../../dev/gateway/socket/hub";
import { stopRinging } from "../../dev/gateway/topics/calls";
import { issueSession } from "../../dev/gateway/topics/sessions";
import type { GatewayMessage, OutgoingFrame } from "../../src/core/model/frames/gateway-message";
import { createTraffic } from "./traffic";

/** The browser resolves this address to the worker's own port. A ".localhost" name makes it a secure context. */
export const APP_HOST = "app.localhost:8787";

/** The password of every seeded user. */
export const PASSWORD = "test-password";

/** An empty gateway with the controls that tests need. */
export function startTestGateway(server: Server, siteDir: string) {
  const dataDir = mkdtempSync(join(tmpdir(), "tolvira-e2e-"));
  const { wiretap, transfers, received, floods, takeLiberties, admitSockets, jam, switches } = createTraffic();
  const { hub, close } = attachGateway(server, { dataDir, siteDir, wiretap });

  const wires: Duplex[] = [];
  const noteWire = (_: unknown, wire: Duplex) => wires.push(wire);
  server.on("upgrade", noteWire);

  function goSilent(): () => void {
    const silent = wires.splice(0);
    for (const wire of silent) wire.pause().cork();
    return () => {
      for (const wire of silent) wire.resume().uncork();
      wires.push(...silent);
    };
  }

  async function connectAs(user: User) {
    const inbox: GatewayMessage[] = [];
    const connection = openConnection(hub, {
      origin: `http://${APP_HOST}`,
      userAgent: null,
      session: null,
      write: (frame) => inbox.push(frame),
      drop: () => {},
    });
    await connection.receive({ type: "auth", session: issueSession(hub.db, user.id, null) });
    return {
      /** Settles once the gateway has handled the frame. */
      send: (frame: OutgoingFrame) => connection.receive(frame),
      received: (type: string) => inbox.filter((frame) => frame.type === type),
      disconnect: connection.close,
    };
  }

  async function waitFor(type: string, user?: User): Promise<GatewayMessage | undefined> {
    await expect.poll(() => received(type, user).length, `a browser sends "${type}"`).toBeGreaterThan(0);
    return received(type, user).at(-1);
  }

  function dropSockets(user?: User): void {
    for (const client of user ? clientsOf(hub, user.id) : hub.clients) client.drop();
  }

  return {
    /** The gateway's records, to check what really happened. */
    db: hub.db,
    seed: createSeeder(hub, PASSWORD),
    /** Brings a user online without a browser, to play the other side with real frames. */
    connectAs,
    /** Sends any frame to the user's connections. */
    push: (user: User, frame: GatewayMessage) => tell(hub, user.id, frame),
    /** The frames of this type that browsers (of this user) have sent, oldest first. */
    received,
    /** Waits until a browser has sent a frame of this type, and answers the latest one. */
    waitFor,
    /** The finished upload and download requests, thumbnails aside. */
    transfers,
    floods,
    /** From now on, the server does these things in its own way. */
    takeLiberties,
    ...switches,
    /** Breaks the browsers' connections (of this user); they reconnect by themselves. */
    dropSockets,
    /** The user's present connections lose all their frames (of this type) in one direction, until the returned function is called. */
    jam: (user: User, direction: "requests" | "replies", type?: string) =>
      jam(clientsOf(hub, user.id), direction, type),
    /** The open sockets stay open and carry nothing either way. The returned function lets all bytes through, late. */
    goSilent,
    /** Breaks every connection and refuses new ones, until the returned function is called. */
    goDown(): () => void {
      admitSockets(false);
      dropSockets();
      return () => admitSockets(true);
    },
    /** Does now what the gateway does when a call has rung for long enough. */
    letCallsRingOut(): void {
      for (const call of hub.calls.values()) stopRinging(hub, call);
    },
    /** Serves another build from now on, as after a release. */
    serveSite(directory: string): void {
      hub.siteDir = directory;
    },
    async stop(): Promise<void> {
      server.off("upgrade", noteWire);
      await close();
      rmSync(dataDir, { recursive: true, force: true, maxRetries: 3 });
    },
  };
}

export type TestGateway = ReturnType<typeof startTestGateway>;
