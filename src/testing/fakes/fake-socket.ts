import { vi } from "vitest";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";

/** A WebSocket whose server side is played by the test. */
export class FakeSocket extends EventTarget {
  static readonly CONNECTING = 0;
  static readonly OPEN = 1;
  static readonly CLOSING = 2;
  static readonly CLOSED = 3;

  readyState = FakeSocket.CONNECTING;
  /** What the client wrote, pings aside. */
  readonly written: GatewayMessage[] = [];
  pings = 0;
  bufferedAmount = 0;

  send(text: string): void {
    const frame: GatewayMessage = JSON.parse(text);
    if (frame.type === "ping") this.pings++;
    else this.written.push(frame);
  }

  /** As in a browser, the close event comes later: here, with `drop`. */
  close(): void {
    this.readyState = FakeSocket.CLOSING;
  }

  accept(): void {
    this.readyState = FakeSocket.OPEN;
    this.dispatchEvent(new Event("open"));
  }

  /** A record is sent as JSON, a text as it is. */
  push(frame: object | string): void {
    this.dispatchEvent(
      new MessageEvent("message", { data: typeof frame === "string" ? frame : JSON.stringify(frame) }),
    );
  }

  drop(code = 1006, reason = ""): void {
    this.readyState = FakeSocket.CLOSED;
    this.dispatchEvent(Object.assign(new Event("close"), { code, reason }));
  }
}

/** Makes every `new WebSocket` of this test a `FakeSocket`. */
export function stubSockets() {
  const all: FakeSocket[] = [];
  vi.stubGlobal(
    "WebSocket",
    class extends FakeSocket {
      constructor() {
        super();
        all.push(this);
      }
    },
  );

  function latest(): FakeSocket {
    const socket = all.at(-1);
    if (!socket) throw new Error("No socket has been opened");
    return socket;
  }

  return { all, latest };
}
