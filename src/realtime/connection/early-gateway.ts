import { createDeferred } from "../../core/async/deferred";
import type { LazyModule } from "../../core/async/lazy-module";
import { isNativePlatform } from "../../core/platform/shells/native-shell";
import type { Gateway, GatewayListener } from "./gateway";
import { GatewayClient } from "./gateway-client";
import { deliverFrame } from "./inbound-frame";
import { MultiTabGateway } from "./multi-tab-gateway";

/** What is needed to handle the frames of the server. It comes after the app. */
export type FrameCode = Pick<LazyModule<unknown>, "want">;

interface GatewayEvent {
  tell: (app: GatewayListener) => void;
  isFrame: boolean;
}

/**
 * Builds this tab's gateway and connects it while the app's code is still loading. What happens on it waits for the app,
 * in order. `pageId` must differ between all open pages, duplicated tabs included.
 */
export function openEarlyGateway(url: string, pageId: string) {
  const held: GatewayEvent[] = [];
  let app: GatewayListener | null = null;
  let frameCode: FrameCode | null = null;
  let isTelling = false;
  const lead = createDeferred();

  /**
   * An event that the app causes while it hears the held ones takes its place behind them. They must not be handled
   * within it: the app is in the middle of something, such as writing a message. With none before it, it is told at once.
   */
  function tell(event: GatewayEvent["tell"], isFrame = false): void {
    held.push({ tell: event, isFrame });
    if (!isTelling || held.length === 1) deliver();
  }

  function deliver(): void {
    const isNested = isTelling;
    isTelling = true;
    try {
      while (app && held[0]) {
        // Whatever comes behind a frame waits with it: the loss of a connection must not overtake a sign-in that it ends.
        if (held[0].isFrame && !frameCode?.want(deliver)) return;
        held.shift()?.tell(app);
      }
    } finally {
      isTelling = isNested;
    }
  }

  const listener: GatewayListener = {
    onMessage: (frame) => tell(({ onMessage }) => deliverFrame(frame, onMessage), true),
    onStatus: (status) => tell(({ onStatus }) => onStatus(status)),
    onRole(role) {
      if (role === "leader") lead.resolve();
      tell(({ onRole }) => onRole(role));
    },
    onSendWritten: (send) => tell(({ onSendWritten }) => onSendWritten(send)),
    onSendFailed: (tag) => tell(({ onSendFailed }) => onSendFailed(tag)),
    onUnansweredSends: (tags) => tell(({ onUnansweredSends }) => onUnansweredSends(tags)),
    onLogoutElsewhere: (userId) => tell(({ onLogoutElsewhere }) => onLogoutElsewhere(userId)),
    // Nobody keeps this list before the app is here. The history corrects a tab that joins in that moment.
    listUnansweredSends: () => app?.listUnansweredSends() ?? [],
  };

  function open(): Gateway {
    // The Android shell has no tabs, and brings the app's code along. There the app itself connects.
    if (isNativePlatform()) return new GatewayClient(url, listener);
    const shared = new MultiTabGateway(url, pageId, listener);
    shared.connect();
    return shared;
  }

  const gateway = open();

  /** Called while the app is being built. It hears of the events once that is done. */
  function handOver(to: GatewayListener, code: FrameCode): void {
    // A follower is told everything anew when the app connects.
    if (gateway.getRole() === "follower") held.length = 0;
    queueMicrotask(() => {
      app = to;
      frameCode = code;
      deliver();
    });
  }

  return { gateway, handOver, leads: lead.promise };
}

export type EarlyGateway = ReturnType<typeof openEarlyGateway>;
