import type { ServerResponse } from "node:http";
import type { User } from "../../dev/gateway/data/records";
import type { Wiretap } from "../../dev/gateway/gateway";
import type { Client } from "../../dev/gateway/socket/hub";
import type { GatewayMessage } from "../../src/core/model/frames/gateway-message";
import type { Liberty } from "./liberties";

interface FrameRule {
  applies: (client: Client, frame: GatewayMessage) => boolean;
  /** Takes a matching frame in place of its receiver. */
  take: (passOn: () => void) => void;
}

interface TransferRule {
  method: "GET" | "PATCH";
  take: (response: ServerResponse, passOn: () => void) => void;
}

// A body that fails at once loses the bytes that the page has not read yet, and leaves nothing to resume.
const STALL_MS = 500;
const LATE_FRAME_MS = 300;
const REPEATS_PER_SECOND = 5;

const concerns = (user: User | undefined, userId: string | undefined) => !user || user.id === userId;

function framesOfType(type: string, user: User | undefined): FrameRule["applies"] {
  return (client, frame) => frame.type === type && concerns(user, client.session?.userId);
}

function cutDownload(response: ServerResponse, passOn: () => void): void {
  response.once("pipe", (source) => {
    source.once("data", () => {
      source.unpipe(response);
      setTimeout(() => response.socket?.end(), STALL_MS);
    });
  });
  passOn();
}

/** Answers with the first 64 KiB, and returns the function that lets the rest follow. */
function holdBack(response: ServerResponse, passOn: () => void): Promise<() => void> {
  const held = new Promise<() => void>((resolve) => {
    response.once("pipe", (source) => {
      source.once("data", () => {
        source.unpipe(response);
        resolve(() => source.pipe(response, { end: false }));
      });
    });
  });
  passOn();
  return held;
}

// A browser silently repeats a request whose connection just closes; a broken answer reaches the page as a failure.
function cutUpload(response: ServerResponse): void {
  response.req.resume();
  response.socket?.end("HTTP/1.1 200 OK\r\nContent-Length: 1\r\nContent-Length: 2\r\n\r\n");
}

/** Records what the browsers send to one gateway, and disturbs the traffic on request. */
export function createTraffic() {
  const frames: { userId: string | undefined; frame: GatewayMessage; atMs: number }[] = [];
  const transfers: { method: string | undefined; status: number; range: string | undefined }[] = [];
  const inboundRules = new Set<FrameRule>();
  const outboundRules = new Set<FrameRule>();
  const transferRules = new Set<TransferRule>();
  let admitsSockets = true;
  let liberties: readonly Liberty[] = [];

  function route(rules: Set<FrameRule>, client: Client, frame: GatewayMessage, passOn: () => void): void {
    const rule = [...rules].find((candidate) => candidate.applies(client, frame));
    if (rule) rule.take(passOn);
    else passOn();
  }

  const wiretap: Wiretap = {
    admitsSocket: () => admitsSockets,
    fromClient(client, frame, passOn) {
      frames.push({ userId: client.session?.userId, frame, atMs: Date.now() });
      const heard = liberties.reduce((changed, { hears }) => hears?.(changed) ?? changed, frame);
      route(inboundRules, client, frame, () => passOn(heard));
    },
    toClient(client, frame, passOn) {
      // What the frame tells may change before it is passed on.
      const copy: GatewayMessage = JSON.parse(JSON.stringify(frame));
      const said = liberties.reduce((changed, { says }) => says?.(changed) ?? changed, copy);
      const copies = liberties.some(({ twice }) => twice?.includes(frame.type)) ? [said, said] : [said];
      const isLate = liberties.some(({ late }) => late?.includes(frame.type));
      route(outboundRules, client, frame, () => {
        if (isLate) setTimeout(() => copies.forEach(passOn), LATE_FRAME_MS);
        else copies.forEach(passOn);
      });
    },
    request(response, passOn) {
      const { method, url = "", headers } = response.req;
      if (!/^\/(files\/download|uploads\/)/.test(url)) return passOn();
      response.once("close", () => transfers.push({ method, status: response.statusCode, range: headers.range }));
      const rule = [...transferRules].find((candidate) => candidate.method === method);
      if (!rule) return passOn();
      transferRules.delete(rule);
      rule.take(response, passOn);
    },
  };

  function loseOnce(rules: Set<FrameRule>) {
    return (type: string, user?: User): void => {
      const rule: FrameRule = { applies: framesOfType(type, user), take: () => rules.delete(rule) };
      rules.add(rule);
    };
  }

  function holdReplies(type: string, user?: User): () => void {
    const held: (() => void)[] = [];
    const rule: FrameRule = { applies: framesOfType(type, user), take: (passOn) => held.push(passOn) };
    outboundRules.add(rule);
    return () => {
      outboundRules.delete(rule);
      for (const passOn of held.splice(0)) passOn();
    };
  }

  function jam(clients: Client[], direction: "requests" | "replies", type?: string): () => void {
    const rules = direction === "requests" ? inboundRules : outboundRules;
    const rule: FrameRule = {
      applies: (client, frame) => clients.includes(client) && (!type || frame.type === type),
      take: () => {},
    };
    rules.add(rule);
    return () => rules.delete(rule);
  }

  function disturbTransfer(method: TransferRule["method"], take: TransferRule["take"]): void {
    transferRules.add({ method, take });
  }

  return {
    wiretap,
    transfers,
    jam,
    received: (type: string, user?: User) =>
      frames.filter(({ frame, userId }) => frame.type === type && concerns(user, userId)).map(({ frame }) => frame),
    /** The requests that browsers have repeated more often within a second than any user could. */
    floods(): string[] {
      const counts = new Map<string, number>();
      for (const { userId, frame, atMs } of frames) {
        const repeated = `${JSON.stringify(frame)} by ${userId} at ${Math.floor(atMs / 1000)}`;
        counts.set(repeated, (counts.get(repeated) ?? 0) + 1);
      }
      return [...counts].filter(([, count]) => count > REPEATS_PER_SECOND).map(([repeated]) => repeated);
    },
    takeLiberties(taken: readonly Liberty[]): void {
      liberties = taken;
    },
    admitSockets(admits: boolean): void {
      admitsSockets = admits;
    },
    switches: {
      /** The next frame of this type from a browser is recorded, but the gateway never handles it. */
      loseRequest: loseOnce(inboundRules),
      /** The next frame of this type for a browser never arrives, such as "message_delivered". */
      loseReply: loseOnce(outboundRules),
      /** Keeps back every frame of this type for a browser, until the returned function is called. */
      holdReplies,
      /** The next download (thumbnails aside) breaks off after its first 64 KiB. */
      cutDownload: () => disturbTransfer("GET", cutDownload),
      /** The next download (thumbnails aside) stops after its first 64 KiB, until the returned function is called. */
      stallDownload(): () => void {
        let held: Promise<() => void> | undefined;
        disturbTransfer("GET", (response, passOn) => (held = holdBack(response, passOn)));
        return () => void held?.then((release) => release());
      },
      /** The next piece of an upload fails as a network error. */
      cutUpload: () => disturbTransfer("PATCH", cutUpload),
      /** The next download (thumbnails aside) is answered with this status. */
      refuseDownload: (status: number) => disturbTransfer("GET", (response) => response.writeHead(status).end()),
      /** The next piece of an upload is answered with this status. */
      refuseUpload: (status: number) => disturbTransfer("PATCH", (response) => response.writeHead(status).end()),
    },
  };
}
