import { traitsOf } from "../../core/model/frames/frame-traits";
import type { OutgoingFrame } from "../../core/model/frames/gateway-message";
import { MINUTE_MS } from "../../core/units";

const CHECK_MS = 5000;
const MAX_SILENCE_MS = 45_000;
/** After a change of networks, an answer that was not waited for before may take so long. */
const MAX_SILENCE_AFTER_RETURN_MS = 15_000;
const SLEEP_MS = 2 * MINUTE_MS;
/** The browser tells of the network's return somewhat late. */
const RETURN_MS = 1000;
/** The system delivers a file's last pieces some time after the page has written them, and no answer tells when. */
const FILE_DELIVERY_MS = MINUTE_MS;
/** The same for a change that the user has made, such as an edit or a pin. Not every change is answered. */
const CHANGE_DELIVERY_MS = 20_000;

interface SilenceWatchOptions {
  /** Whether the page needs this very socket, whatever has become of its path. */
  isKept: () => boolean;
  onDeadRoute: () => void;
  /** The path may be dead, and a new socket costs nothing. */
  onDoubt: () => void;
}

/** Whoever needs the answer asks again after the next sign-in. */
const isAskedAgain = (frame: OutgoingFrame) =>
  frame.type === "history" || frame.type === "file_get" || "session" in frame;

/**
 * Notices a connection whose network path is dead. The browser keeps such a socket open for minutes, and whatever is
 * written to it vanishes. The server does not answer pings, so the only sign is silence after a frame that it always
 * answers. A running upload can delay that frame: as long as the socket's unsent bytes grow fewer, the path is alive.
 */
export function watchForSilence(
  socket: Pick<WebSocket, "bufferedAmount">,
  { isKept, onDeadRoute, onDoubt }: SilenceWatchOptions,
) {
  const awaited: OutgoingFrame[] = [];
  let silentMs = 0;
  let maxSilenceMs = MAX_SILENCE_MS;
  let backlog = 0;
  let checkedAt = Date.now();
  let heardAt = 0;
  let carriedFileAt = 0;
  let changedAt = 0;
  /** Nothing has come in since the network returned, or the device woke up. */
  let isDoubted = false;

  const carriesFile = () => socket.bufferedAmount > 0 || Date.now() - carriedFileAt < FILE_DELIVERY_MS;
  const carriesChange = () => changedAt > heardAt && Date.now() - changedAt < CHANGE_DELIVERY_MS;

  /**
   * Whether a new socket in this one's place would cost something. A file that goes through the socket is lost with it. A
   * text without an answer may still arrive after the socket's end, and would be there twice. A change that arrives so
   * late would undo the next one.
   */
  const isNeeded = () => isKept() || carriesFile() || carriesChange() || !awaited.every(isAskedAgain);

  function noteFile(type: string): void {
    if (type === "file_chunk") carriedFileAt = Date.now();
  }

  /** The path may have gone with the former network, and few outlast a night's sleep. */
  function doubt(): void {
    isDoubted = true;
    // The system repeats what has got lost after pauses that double. So if the path is alive, the answer comes before it
    // has taken as long again.
    if (!carriesFile()) maxSilenceMs = Math.min(MAX_SILENCE_MS, 2 * silentMs + MAX_SILENCE_AFTER_RETURN_MS);
  }

  // Adds up the checks and doesn't take the time since the last frame. A page that was frozen for minutes would otherwise
  // give up a good connection, before it has handled the frames that came in meanwhile.
  const timer = setInterval(() => {
    const left = socket.bufferedAmount;
    // Only a backlog that shrinks in steps proves that bytes get through. One that is empty does not: the operating
    // system takes small frames from the browser even when the path is dead.
    const isDraining = left > 0 && left < backlog;
    backlog = left;
    silentMs = awaited.length === 0 || isDraining ? 0 : silentMs + CHECK_MS;
    if (silentMs > maxSilenceMs) onDeadRoute();
    else if (isDoubted && !isNeeded()) onDoubt();
    else if (Date.now() - checkedAt > SLEEP_MS) doubt();
    checkedAt = Date.now();
  }, CHECK_MS);

  return {
    onNetworkReturn(): void {
      doubt();
      // What has just been heard may be the first answer after the return. Then the next check decides.
      if (Date.now() - heardAt > RETURN_MS && !isNeeded()) onDoubt();
    },
    onWritten(frame: OutgoingFrame): void {
      noteFile(frame.type);
      if (traitsOf(frame).answers) awaited.push(frame);
      if (traitsOf(frame).confirmedBy || frame.type === "prefs_set") changedAt = Date.now();
    },
    onHeard(type: string): void {
      noteFile(type);
      heardAt = Date.now();
      silentMs = 0;
      maxSilenceMs = MAX_SILENCE_MS;
      isDoubted = false;
      const index = awaited.findIndex((frame) => type === "error" || traitsOf(frame).answers?.includes(type));
      if (index >= 0) awaited.splice(index, 1);
    },
    stop: () => clearInterval(timer),
  };
}
