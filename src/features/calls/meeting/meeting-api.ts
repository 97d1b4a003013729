// The meeting service's external API, as far as the call window uses it. The script is not ours:
// any method may be missing or throw, and whatever it answers goes through the readers.

import { buildElement } from "../../../core/dom/build-element";
import { stripTrailingSlashes } from "../../../core/platform/network/urls";
import { askBridge, type Bridge, callBridge } from "../../../core/platform/shells/bridge-access";
import { asList, asRecord, type UnknownRecord } from "../../../core/readers";

export type MeetingCommand = "hangup" | "toggleAudio" | "toggleVideo";

type MeetingEvent =
  | "audioMuteStatusChanged"
  | "videoMuteStatusChanged"
  | "readyToClose"
  | "videoConferenceJoined"
  | "participantJoined"
  | "participantLeft"
  | "p2pStatusChanged"
  | "videoQualityChanged"
  | "suspendDetected"
  | "errorOccurred"
  | "peerConnectionFailure";

type MeetingListeners = Partial<Record<MeetingEvent, (event: UnknownRecord) => void>>;

interface MeetingOptions {
  roomName: string;
  /** Where the API puts its own frame. */
  parentNode: HTMLElement;
  width: string;
  height: string;
  configOverwrite: object;
  interfaceConfigOverwrite: object;
}

export type MeetingApiConstructor = new (host: string, options: MeetingOptions) => Bridge;

declare global {
  var JitsiMeetExternalAPI: MeetingApiConstructor | undefined;
}

const scriptLoads = new Map<string, Promise<MeetingApiConstructor | null>>();

function definedApi(): MeetingApiConstructor | null {
  return typeof globalThis.JitsiMeetExternalAPI === "function" ? globalThis.JitsiMeetExternalAPI : null;
}

function addScript(src: string): Promise<MeetingApiConstructor | null> {
  return new Promise((resolve) => {
    const script = buildElement("script", { src, async: true, defer: true });
    script.addEventListener("load", () => resolve(definedApi()));
    script.addEventListener("error", () => resolve(null));
    document.head.append(script);
  });
}

/** An address is asked once in the life of the page, also when it failed. */
export async function loadMeetingApi(scriptUrl: string): Promise<MeetingApiConstructor | null> {
  const url = stripTrailingSlashes(scriptUrl);
  if (!url) return null;
  const defined = definedApi();
  if (defined) return defined;
  const load = scriptLoads.get(url) ?? addScript(url);
  scriptLoads.set(url, load);
  return load;
}

/** Null when the API refuses to start. */
export function joinMeeting(Api: MeetingApiConstructor, host: string, options: MeetingOptions): Meeting | null {
  try {
    return wrapMeeting(new Api(host, options));
  } catch {
    return null;
  }
}

function wrapMeeting(api: Bridge) {
  /** Answers the function that stops listening. */
  function listen(listeners: MeetingListeners): () => void {
    let listening = true;
    const added = Object.entries(listeners).map(([name, listener]) => {
      const forward = (event: unknown) => listening && listener(asRecord(event));
      callBridge(api, "addEventListener", name, forward);
      return { name, forward };
    });
    return () => {
      listening = false;
      for (const { name, forward } of added) callBridge(api, "removeEventListener", name, forward);
    };
  }

  /** Over all rooms of the meeting; null when the API does not say. */
  async function countParticipants(): Promise<number | null> {
    const { rooms } = asRecord(await askBridge(api, "getRoomsInfo"));
    return Array.isArray(rooms) ? rooms.flatMap((room) => asList(asRecord(room).participants)).length : null;
  }

  return {
    listen,
    countParticipants,
    isP2pActive: () => askBridge(api, "isP2pActive"),
    run: (command: MeetingCommand) => void callBridge(api, "executeCommand", command),
    dispose: () => void callBridge(api, "dispose"),
  };
}

export type Meeting = ReturnType<typeof wrapMeeting>;
