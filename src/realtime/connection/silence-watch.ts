import { traitsOf } from "../../core/model/frames/frame-traits";
import type { OutgoingFrame } from "../../core/model/frames/gateway-message";

const CHECK_MS = 5000;
const MAX_SILENCE_MS = 45_000;

/**
 * Notices a connection whose network path is dead. The browser keeps such a socket open for minutes, and whatever is
 * written to it vanishes. The server does not answer pings, so the only sign is silence after a frame that it always
 * answers. A running upload can delay that frame: as long as the socket's unsent bytes grow fewer, the path is alive.
 */
export function watchForSilence(socket: Pick<WebSocket, "bufferedAmount">, onDeadRoute: () => void) {
  const awaited: (readonly string[])[] = [];
  let silentChecks = 0;
  let backlog = 0;

  // Counts silent checks and not the time since the last frame. A page that was frozen for minutes would otherwise give
  // up a good connection, before it has handled the frames that came in meanwhile.
  const timer = setInterval(() => {
    const left = socket.bufferedAmount;
    // Only a backlog that shrinks in steps proves that bytes get through. One that is empty does not: the operating
    // system takes small frames from the browser even when the path is dead.
    const isDraining = left > 0 && left < backlog;
    backlog = left;
    silentChecks = awaited.length === 0 || isDraining ? 0 : silentChecks + 1;
    if (silentChecks > MAX_SILENCE_MS / CHECK_MS) onDeadRoute();
  }, CHECK_MS);

  return {
    onWritten(frame: OutgoingFrame): void {
      const { answers } = traitsOf(frame);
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
