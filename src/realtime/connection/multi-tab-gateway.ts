import type { OutgoingFrame, SendTag } from "../../core/model/frames/gateway-message";
import { getSessionToken } from "../../core/platform/identity/session-token";
import { isPageHidden } from "../../core/platform/tab-probes";
import { holdTabLock } from "../tab-lock";
import type { ConnectionStatus, Gateway, GatewayListener, GatewayRole, HiddenNeed } from "./gateway";
import { type GatewayBus, type GatewayBusMessage, openGatewayBus } from "./gateway-bus";
import { deliverFrame } from "./inbound-frame";
import { createRelayBacklog } from "./relay-backlog";
import { createSendQueue } from "./send-queue";
import { type SocketLeader, startSocketLeader } from "./socket-leader";

const LOCK_NAME = "tolvira_gateway_leader_v1";
const FOLLOWER_QUEUE_LIMIT = 64;
/** Without a step of its files for so long, a hidden tab may have waited on a dead connection. */
const MAX_SILENCE_MS = 5000;
/** Gives a slow server time to answer an offer. If the answer is lost with the connection, an empty card stays. */
const CLAIM_INTERVAL_MS = 10_000;

declare global {
  /** For diagnostics. */
  var __tolvira_net_role: GatewayRole | undefined;
}

/**
 * One socket for all tabs. The visible tab that holds the lock leads and owns the socket; the others follow
 * over the bus. A leader that is hidden gives way, so with no visible tab there is no connection at all.
 * A tab may lead while hidden for as long as a call or something that it sends needs it. See docs/tabs.md.
 */
export class MultiTabGateway implements Gateway {
  private readonly bus: GatewayBus;
  /** Frames that this tab, as a follower, could not hand to the leader because the bus refused the post. */
  private readonly unposted = createSendQueue(FOLLOWER_QUEUE_LIMIT);
  private readonly backlog = createRelayBacklog(() => this.bus.post({ t: "ask_backlog" }));
  private leader: SocketLeader | null = null;
  private releaseLock: (() => void) | null = null;
  private reported: ConnectionStatus | null = null;
  /** Takes this tab out of the line for the lock; null when it is not in line. */
  private line: AbortController | null = null;
  private readonly hiddenNeeds = new Set<HiddenNeed>();
  private neededAt = 0;
  private claimedAt = 0;
  /** Whether any of the files that this tab sends has gone through the socket, which may take long to deliver it. */
  private carriesFile = false;
  private isFrozen = false;
  private wantConnected = false;
  private disposed = false;

  /** `pageId` must differ between all open pages, duplicated tabs included. */
  constructor(
    private readonly url: string,
    private readonly pageId: string,
    private readonly listener: GatewayListener,
  ) {
    this.bus = openGatewayBus(pageId, (message, from) => this.handlePost(message, from));
    document.addEventListener("visibilitychange", this.followVisibility);
    for (const name of ["freeze", "resume"]) document.addEventListener(name, this.followFreeze);
    window.addEventListener("pagehide", this.checkVisibility);
    this.reportRole();
    this.checkVisibility();
  }

  getRole(): GatewayRole {
    return this.leader ? "leader" : "follower";
  }

  connect(): void {
    this.wantConnected = true;
    if (this.leader) {
      this.leader.connect();
      return;
    }
    this.bus.post({ t: "connect" });
    this.reportStatus({ conn: "connecting" });
    this.checkVisibility();
  }

  send(frame: OutgoingFrame, tag?: SendTag): boolean {
    this.carriesFile ||= frame.type === "file_chunk";
    if (this.leader) return this.leader.write(frame, tag);
    if (frame.type === "file_chunk") this.backlog.add(frame.data.length);
    if (this.bus.post({ t: "send", payload: frame, tag })) return true;
    this.unposted.add(frame);
    this.askForLead();
    return false;
  }

  getBufferedAmount(): number {
    return this.leader?.getBufferedAmount() ?? this.backlog.read();
  }

  keepWhileHidden(need: HiddenNeed, isNeeded: boolean): void {
    this.hiddenNeeds[isNeeded ? "add" : "delete"](need);
    // A text that waits takes no step that would show the connection to be alive.
    if (need !== "texts") this.neededAt = Date.now();
    this.carriesFile &&= this.hiddenNeeds.has("files");
    this.checkVisibility();
  }

  announceLogout(userId: string): void {
    this.bus.post({ t: "logout", userId });
    this.endAccount();
  }

  close(): void {
    this.wantConnected = false;
    this.disposed = true;
    this.giveUpLead();
    this.bus.close();
    document.removeEventListener("visibilitychange", this.followVisibility);
    for (const name of ["freeze", "resume"]) document.removeEventListener(name, this.followFreeze);
    window.removeEventListener("pagehide", this.checkVisibility);
  }

  private readonly followVisibility = (): void => {
    // Who returns must not wait until a dead connection is noticed. Without a need, it has been given up already.
    if (!isPageHidden() && !this.isTrusted()) this.giveUpLead();
    this.checkVisibility();
  };

  private isTrusted(): boolean {
    // What the socket has not delivered yet would be lost with it. The bytes can wait where the browser doesn't see them.
    const isInUse = this.carriesFile || Date.now() - this.neededAt < MAX_SILENCE_MS;
    return (isInUse || this.hiddenNeeds.has("call")) && this.reported?.conn === "connected";
  }

  /** A frozen tab could neither use the connection nor pass it on, and the server would take its user for present. */
  private readonly followFreeze = ({ type }: Event): void => {
    this.isFrozen = type === "freeze";
    this.checkVisibility();
  };

  private readonly checkVisibility = (): void => {
    if (!this.isResting()) {
      this.askForLead();
      return;
    }
    this.giveUpLead();
    // A hidden tab may be frozen, and could then not pass the lock on to the tabs behind it.
    this.line?.abort();
  };

  private isResting(): boolean {
    return isPageHidden() && (this.isFrozen || this.hiddenNeeds.size === 0);
  }

  private mayLead(): boolean {
    return !this.disposed && !this.leader && !this.isResting();
  }

  private askForLead(): void {
    if (this.line || !this.mayLead()) return;
    const line = new AbortController();
    this.line = line;
    void holdTabLock(LOCK_NAME, () => this.holdLock(), { signal: line.signal }).then(() => {
      if (this.line !== line) return;
      // The tab has left the line, and may have been looked at again since.
      this.line = null;
      this.askForLead();
    });
    this.claimLead();
  }

  private claimLead(): void {
    // Without a session, this tab would leave the other's files without one.
    if (isPageHidden() || !getSessionToken()) return;
    this.claimedAt = Date.now();
    this.bus.post({ t: "claim" });
  }

  /** Called when this tab gets the lock, which it then holds until the returned promise settles. */
  private holdLock(): Promise<void> | undefined {
    this.line = null;
    // This tab may have been hidden or closed while it waited in line. Then the lock goes straight to the next tab.
    if (!this.mayLead()) return undefined;
    const held = new Promise<void>((release) => {
      this.releaseLock = release;
    });
    this.takeLead();
    return held;
  }

  private takeLead(): void {
    const { url, pageId, bus, hiddenNeeds } = this;
    const listener = { ...this.listener, onStatus: (status: ConnectionStatus) => this.reportStatus(status) };
    const leader = startSocketLeader({ url, pageId, bus, listener, hiddenNeeds });
    this.leader = leader;
    this.reportRole();
    if (this.wantConnected) leader.connect();
    for (const frame of this.unposted.takeAll()) leader.write(frame);
  }

  private giveUpLead(): void {
    const { leader } = this;
    if (!leader) return;
    // The browser passes the lock on only after this function has returned. So the other tabs hear this leader's
    // "disconnected" before the next leader's "connecting", and never the other way round.
    this.releaseLock?.();
    leader.resign();
    this.leader = null;
    this.reportRole();
  }

  private handlePost(message: GatewayBusMessage, from: string): void {
    switch (message.t) {
      case "hello":
      case "status":
        if (!this.leader) this.followStatus(message);
        break;
      case "msg":
        // A tab that has just joined can hear a frame of the server before the leader has told it that the connection
        // is open. If that frame were the `auth_ok`, the news of the connection would come after it and undo the
        // sign-in.
        if (!this.leader && this.reported?.conn === "connecting") this.followStatus({ conn: "connected" });
        deliverFrame(message.msg, this.listener.onMessage);
        break;
      case "welcome":
        if (message.joiner === this.pageId) deliverFrame(message.msg, this.listener.onMessage);
        break;
      case "written":
        this.listener.onSendWritten({ ...message.tag, own: message.sender === this.pageId });
        break;
      case "unwritten":
        if (message.sender === this.pageId) this.listener.onSendFailed(message.tag);
        break;
      case "unanswered":
        if (message.joiner === this.pageId) this.listener.onUnansweredSends(message.tags);
        break;
      case "ask_backlog":
        if (this.leader) this.bus.post({ t: "backlog", asker: from, bytes: this.leader.getBufferedAmount() });
        break;
      case "backlog":
        if (message.asker === this.pageId) this.backlog.settle(message.bytes);
        break;
      case "connect":
        this.greet(from);
        break;
      case "claim":
        // A visible tab must not wait either until a hidden one notices its dead connection.
        if (!isPageHidden() || this.isTrusted()) break;
        this.giveUpLead();
        this.checkVisibility();
        break;
      case "send":
        if (!this.isOnSocket(message.tag)) this.leader?.write(message.payload, message.tag, from);
        break;
      case "logout":
        // The tab may still have to end a session that it has just offered.
        this.listener.onLogoutElsewhere(message.userId);
        this.endAccount();
        break;
    }
  }

  /**
   * When the device's storage is full, one tab cannot see in the stored outbox that another has sent a message. Both
   * may then send their copy when the message is due, so the leader drops a copy of what still awaits the server's
   * answer.
   */
  private isOnSocket(tag: SendTag | undefined): boolean {
    return this.listener.listUnansweredSends().some(({ localId }) => localId === tag?.localId);
  }

  private greet(joiner: string): void {
    if (!this.leader) return;
    this.leader.connect();
    this.leader.postStatus();
    this.leader.postWelcome(joiner);
    this.bus.post({ t: "unanswered", joiner, tags: this.listener.listUnansweredSends() });
  }

  private followStatus({ conn, detail }: ConnectionStatus): void {
    // The leader's heartbeat mostly repeats a known status. Reporting that again would overwrite the status line, which
    // may show something newer by now.
    if (conn !== this.reported?.conn || detail !== this.reported.detail) this.reportStatus({ conn, detail });
    if (this.wantConnected) this.unposted.flush((payload) => this.bus.post({ t: "send", payload }));
    // A hidden leader that still trusted its connection a moment ago may doubt it by now.
    if (Date.now() - this.claimedAt > CLAIM_INTERVAL_MS) this.claimLead();
  }

  private endAccount(): void {
    this.unposted.clear();
    this.leader?.endAccount();
  }

  private reportStatus(status: ConnectionStatus): void {
    this.reported = status;
    // Without a connection no bytes wait on the socket. And if the leader has gone, it will never answer how many do.
    if (status.conn !== "connected") this.backlog.settle(0);
    this.listener.onStatus(status);
  }

  private reportRole(): void {
    globalThis.__tolvira_net_role = this.getRole();
    this.listener.onRole(this.getRole());
  }
}
