import type { OutgoingFrame } from "../../core/model/frames/gateway-message";

/** Frames that the server always answers, with the types of their answers. Any of them may also get an "error". */
const ANSWER_TYPES: Partial<Record<OutgoingFrame["type"], readonly string[]>> = {
  auth: ["auth_ok", "auth_fail", "update_required"],
  register: ["register_ok", "register_fail", "update_required"],
  send: ["message_delivered", "message_queued", "message_blocked"],
  history: ["history_result"],
  file_offer: ["file_offer_result"],
  file_get: ["file_url", "file_download_begin", "file_error"],
};

const CHECK_MS = 5000;
const MAX_SILENCE_MS = 45_000;

/**
 * On a dead route a socket stays open for minutes, and whatever is written to it vanishes. Pings get no answer, so only
 * silence after a frame that is always answered tells. An upload can hold that frame up: as long as the backlog
 * shrinks, the route is alive.
 */
export function watchForSilence(socket: Pick<WebSocket, "bufferedAmount">, onDeadRoute: () => void) {
  const awaited: (readonly string[])[] = [];
  let silentChecks = 0;
  let backlog = 0;

  // Checks are counted instead of time: a page that was frozen hears what has come in meanwhile first.
  const timer = setInterval(() => {
    const left = socket.bufferedAmount;
    // What is gone altogether proves nothing: the system takes a ping off the browser's hands on a dead route too.
    const isDraining = left > 0 && left < backlog;
    backlog = left;
    silentChecks = awaited.length === 0 || isDraining ? 0 : silentChecks + 1;
    if (silentChecks > MAX_SILENCE_MS / CHECK_MS) onDeadRoute();
  }, CHECK_MS);

  return {
    onWritten({ type }: OutgoingFrame): void {
      const answers = ANSWER_TYPES[type];
      if (answers) awaited.push(answers);
    },
    onHeard(type: string): void {
      silentChecks = 0;
      const index = awaited.findIndex((answers) => type === "error" || answers.includes(type));
      if (index >= 0) awaited.splice(index, 1);
    },
    stop: () => clearInterval(timer),
  };
}
