import { errorSummaryText } from "../../core/format/error-text";
import type { GatewayMessage, OutgoingFrame, SendTag } from "../../core/model/frames/gateway-message";
import { announceClosing } from "../../core/platform/network/late-delivery";
import { isOffline } from "../../core/platform/network/offline";
import { isPageHidden } from "../../core/platform/tab-probes";
import { parseJson } from "../../core/readers";
import type { ConnectionStatus, Gateway, GatewayRole, HiddenNeed, SocketListener } from "./gateway";
import { deliverFrame, readGatewayMessage } from "./inbound-frame";
import { createOfferAnswers } from "./offer-answers";
import { reconnectDelayMs } from "./reconnect-delay";
import { createSignInOrder } from "./sign-in-order";
import { watchForSilence } from "./silence-watch";

const PING_INTERVAL_MS = 10_000;
const STABLE_AFTER_MS = 10_000;
/** How often the browser's word is put to the test that there is no network. */
const OFFLINE_RETRY_MS = 15_000;
/** On a dead network path the browser itself would wait for minutes, also after the network has come back. */
const MAX_OPENING_MS = 20_000;
/** On a slow link, a new socket needs so long to get past the photos that are on their way. */
const MAX_SLOW_OPENING_MS = 40_000;

declare global {
  /** Set by the debug monitor while it is on. */
  var __tolvira_debug_on_gateway_in: ((frame: GatewayMessage) => void) | undefined;
}

type Timer = ReturnType<typeof setTimeout> | undefined;
type Obstacle = "offline" | "background";

/** One WebSocket that pings and reconnects by itself, but makes few attempts while offline, and none needlessly hidden. */
export class GatewayClient implements Gateway {
  private socket: WebSocket | null = null;
  /** Resolves when the browser reports that the socket has closed. */
  private socketEnd: Promise<unknown> | undefined;
  private reconnectTimer: Timer;
  private openingTimer: Timer;
  private stableTimer: Timer;
  private pingTimer: Timer;
  private cancelWait: (() => void) | null = null;
  private silenceWatch: ReturnType<typeof watchForSilence> | null = null;
  private offerAnswers = createOfferAnswers();
  private signInOrder: ReturnType<typeof createSignInOrder> | null = null;
  /** What has been written since `renew`, until the new socket is open. */
  private held: OutgoingFrame[] | null = null;
  private maxOpeningMs = MAX_OPENING_MS;
  private attempts = 0;
  private lastOpenAt = 0;
  private reported: ConnectionStatus["conn"] | null = null;
  private manualClose = false;

  constructor(
    private readonly url: string,
    private readonly listener: SocketListener,
    private readonly hiddenNeeds = new Set<HiddenNeed>(),
  ) {}

  getRole(): GatewayRole {
    return "solo";
  }

  connect(): void {
    if (this.socket && this.socket.readyState <= WebSocket.OPEN) return;
    this.cancelPendingWork();
    this.manualClose = false;

    this.awaitReturn();
    const [obstacle] = this.currentObstacles();
    this.report(obstacle ? { conn: "disconnected", detail: obstacle } : { conn: "connecting" });
    if (!this.isResting()) this.openSocket();
  }

  send(frame: OutgoingFrame, tag?: SendTag): boolean {
    const written = this.write(frame);
    if (written && tag) this.listener.onSendWritten({ ...tag, own: true });
    return written;
  }

  getBufferedAmount(): number {
    return this.socket?.bufferedAmount ?? 0;
  }

  keepWhileHidden(need: HiddenNeed, isNeeded: boolean): void {
    this.hiddenNeeds[isNeeded ? "add" : "delete"](need);
  }

  announceLogout(): void {
    this.renew();
  }

  /**
   * Leaves the socket for a new one, so that no late answer to this account reaches the next. What was written still goes
   * out. Nothing has failed, so the connection counts as open at once, and what is written meanwhile follows.
   */
  renew(): void {
    // A tab that has given up the lead has no more use for a socket.
    if (this.manualClose) return;
    if (this.socket?.readyState !== WebSocket.OPEN) {
      // The next account must not be signed in by what this one has still to say.
      if (this.held) this.held = [];
      this.connect();
      return;
    }
    this.cancelPendingWork();
    this.socket.close();
    this.held = [];
    this.report({ conn: "connecting" });
    this.report({ conn: "connected" });
    this.openSocket();
  }

  close(): void {
    this.manualClose = true;
    this.cancelPendingWork();
    this.socket?.close();
    announceClosing(this.socketEnd);
  }

  private write(frame: OutgoingFrame): boolean {
    if (this.held) return this.held.push(frame) > 0;
    if (this.socket?.readyState !== WebSocket.OPEN) return false;
    try {
      this.socket.send(JSON.stringify(frame));
      this.silenceWatch?.onWritten(frame);
      this.offerAnswers.noteWritten(frame);
      this.signInOrder?.onWritten(frame);
      return true;
    } catch {
      return false;
    }
  }

  private openSocket(): void {
    // The listener has just been told of the change. That can end the call for which a hidden tab has kept the lead.
    if (this.manualClose) return;
    let socket: WebSocket;
    try {
      socket = new WebSocket(this.url);
    } catch (error) {
      this.socket = null;
      this.handleLoss(errorSummaryText(error));
      return;
    }
    this.socket = socket;
    this.socketEnd = new Promise((resolve) => socket.addEventListener("close", resolve));
    this.openingTimer = setTimeout(() => {
      this.maxOpeningMs = MAX_SLOW_OPENING_MS;
      this.giveUp(socket);
    }, this.maxOpeningMs);

    // A socket that was given up can still report its close after the next one has opened. Only the events of the
    // present socket count, or the old one's close would mark the new connection as lost.
    const on = <Name extends keyof WebSocketEventMap>(name: Name, handle: (event: WebSocketEventMap[Name]) => void) =>
      socket.addEventListener(name, (event) => this.socket === socket && handle(event));
    on("open", () => this.handleOpen(socket));
    on("message", (event) => this.handleData(event.data));
    on("close", (event) => this.handleLoss(this.closeDetail(event)));
  }

  private handleOpen(socket: WebSocket): void {
    const ping = () => this.write({ type: "ping" });
    const { held } = this;
    this.cancelPendingWork();
    this.awaitReturn();
    this.maxOpeningMs = MAX_OPENING_MS;
    this.lastOpenAt = Date.now();
    this.pingTimer = setInterval(ping, PING_INTERVAL_MS);
    this.stableTimer = setTimeout(() => {
      this.attempts = 0;
    }, STABLE_AFTER_MS);
    this.offerAnswers = createOfferAnswers();
    this.silenceWatch = watchForSilence(socket, {
      isKept: () => isPageHidden() || this.hiddenNeeds.has("call"),
      onDeadRoute: () => this.giveUp(socket),
      onDoubt: () => this.replaceSocket(),
    });
    this.signInOrder = createSignInOrder(
      (frame) => deliverFrame(frame, () => this.listener.onMessage(frame)),
      () => this.renew(),
    );
    if (held) for (const frame of held) this.write(frame);
    else this.report({ conn: "connected" });
    ping();
  }

  private handleData(data: unknown): void {
    const message = typeof data === "string" && readGatewayMessage(parseJson(data));
    if (!message) return;
    this.silenceWatch?.onHeard(message.type);
    const frame = this.offerAnswers.withOffer(message);
    deliverFrame(frame, () => globalThis.__tolvira_debug_on_gateway_in?.(frame));
    this.signInOrder?.onHeard(frame);
  }

  /** Counts the socket as closed at once: when the network path is dead, its close event can take minutes. */
  private giveUp(socket: WebSocket): void {
    this.socket = null;
    socket.close();
    this.handleLoss("timeout");
  }

  /** For a socket that may have lost its path. Nothing has failed yet, so nobody is told of a loss. */
  private replaceSocket(): void {
    this.socket?.close();
    this.connect();
  }

  private handleLoss(detail: string): void {
    this.cancelPendingWork();
    // The reconnect is planned before the listener hears of the loss: if the listener throws, the client still returns.
    if (!this.manualClose) this.scheduleReconnect();
    this.report({ conn: "disconnected", ...(detail && { detail }) });
  }

  private report(status: ConnectionStatus): void {
    // On a device without a network, nobody is told of each vain attempt.
    const isKnown = status.conn === "disconnected" && this.reported === "disconnected" && isOffline();
    this.reported = status.conn;
    if (!isKnown) this.listener.onStatus(status);
  }

  private scheduleReconnect(): void {
    this.awaitReturn();
    if (this.isResting()) return;
    const delayMs = isOffline() ? OFFLINE_RETRY_MS : reconnectDelayMs(this.attempts++, Date.now() - this.lastOpenAt);
    this.reconnectTimer = setTimeout(() => this.connect(), delayMs);
  }

  /**
   * The return of the network, or of the user, ends the obstacle or the pause that there is. That of the network also ends
   * an attempt that is under way, and a connection that can be had anew at no cost.
   */
  private awaitReturn(): void {
    const wait = new AbortController();
    const retry = ({ type }: Event) => {
      // Another listener of the same event may have closed this client.
      if (this.manualClose) return;
      if (type === "online" && this.silenceWatch) this.silenceWatch.onNetworkReturn();
      // A socket that was to open without a network would notice its return only seconds later.
      else if (type === "online") this.replaceSocket();
      else if (!isPageHidden()) this.connect();
    };
    window.addEventListener("online", retry, { signal: wait.signal });
    document.addEventListener("visibilitychange", retry, { signal: wait.signal });
    this.cancelWait = () => wait.abort();
  }

  private cancelPendingWork(): void {
    clearTimeout(this.reconnectTimer);
    clearTimeout(this.openingTimer);
    clearTimeout(this.stableTimer);
    clearInterval(this.pingTimer);
    this.silenceWatch?.stop();
    this.silenceWatch = null;
    this.cancelWait?.();
    this.cancelWait = null;
    this.held = null;
  }

  private isResting(): boolean {
    return isPageHidden() && this.hiddenNeeds.size === 0;
  }

  private currentObstacles(): Obstacle[] {
    const obstacles: Obstacle[] = [];
    if (isOffline()) obstacles.push("offline");
    if (this.isResting()) obstacles.push("background");
    return obstacles;
  }

  /** Why the connection ended, for the diagnostics, such as "code=1006; background". */
  private closeDetail({ code, reason }: CloseEvent): string {
    const cause = code ? [`code=${code}${reason ? ` reason=${reason}` : ""}`] : [];
    return [...cause, ...this.currentObstacles()].join("; ");
  }
}
