import type { Page } from "@playwright/test";

export const MEETING_URL = "https://meet.test";

const MEETING_PAGE = `<!doctype html><html lang="en"><title>Meeting</title>
<body style="margin: 0; height: 100vh; display: grid; place-items: center; background: #223; color: #fff">Meeting</body>`;

type Listener = (event: object) => void;

interface MeetingRecord {
  /** What the app asked of the API, oldest first. */
  log: string[];
  options: unknown;
  emit: (name: string, event?: object) => void;
}

declare global {
  var standInMeeting: MeetingRecord | undefined;
}

/** Runs in the page as the meeting service's script: as much of an API as the call window asks for. */
function defineStandInApi(): void {
  const listeners = new Map<Listener, string>();
  const record: MeetingRecord = {
    log: [],
    options: null,
    emit(name, event = {}) {
      for (const [listener, heard] of [...listeners]) if (heard === name) listener(event);
    },
  };

  function StandInApi(host: string, { parentNode, ...options }: { parentNode: HTMLElement; roomName: string }) {
    const muted = { audio: false, video: false };
    const frame = document.createElement("iframe");
    frame.src = `https://${host}/${options.roomName}`;
    frame.title = "Meeting";
    frame.addEventListener("load", () => record.emit("videoConferenceJoined"));
    parentNode.append(frame);
    record.log.push("join");
    record.options = options;
    return {
      addEventListener: (name: string, listener: Listener) => listeners.set(listener, name),
      removeEventListener: (_: string, listener: Listener) => listeners.delete(listener),
      getRoomsInfo: async () => ({ rooms: [{ participants: [{}, {}] }] }),
      isP2pActive: async () => true,
      executeCommand(command: string) {
        record.log.push(command);
        if (command === "hangup") return record.emit("readyToClose");
        const device = command === "toggleAudio" ? "audio" : "video";
        muted[device] = !muted[device];
        record.emit(`${device}MuteStatusChanged`, { muted: muted[device] });
      },
      dispose() {
        record.log.push("dispose");
        frame.remove();
      },
    };
  }

  Object.assign(globalThis, { standInMeeting: record, JitsiMeetExternalAPI: StandInApi });
}

const SCRIPTS = {
  working: `(${defineStandInApi})()`,
  throwing: "function JitsiMeetExternalAPI() { throw new Error('unsupported') }",
  missing: null,
};

/** A meeting service for one browser profile. Pass `device` to `openAs`. The headers are those of a meeting's page. */
export function standInMeetingService(script: keyof typeof SCRIPTS = "working", headers?: Record<string, string>) {
  const visits: string[] = [];
  let scriptGate: Promise<void> = Promise.resolve();

  async function prepare(page: Page): Promise<void> {
    const context = page.context();
    // The build under test knows no meeting service; a desktop shell may name one.
    await context.addInitScript((meetBaseUrl) => {
      Object.assign(globalThis, { tolviraDesktop: { config: { meetBaseUrl } } });
    }, MEETING_URL);
    await context.route(`${MEETING_URL}/**`, async (route) => {
      const url = route.request().url();
      if (!url.endsWith("/external_api.js")) {
        visits.push(url);
        return route.fulfill({ contentType: "text/html", body: MEETING_PAGE, headers });
      }
      await scriptGate;
      const body = SCRIPTS[script];
      return body ? route.fulfill({ contentType: "text/javascript", body }) : route.abort();
    });
  }

  return {
    device: { prepare, permissions: ["microphone", "camera"] },
    /** Every load of a meeting's page: a frame that is inserted again shows up here. */
    visits,
    /** Keeps the script back until the returned function is called. */
    holdScript(): () => void {
      let release = () => {};
      scriptGate = new Promise((resolve) => {
        release = resolve;
      });
      return release;
    },
  };
}

/** Null until the script has run. */
export function meetingLog(page: Page): Promise<string[] | null> {
  return page.evaluate(() => globalThis.standInMeeting?.log ?? null);
}

export function emitMeetingEvent(page: Page, name: string): Promise<void> {
  return page.evaluate((event) => globalThis.standInMeeting?.emit(event), name);
}
