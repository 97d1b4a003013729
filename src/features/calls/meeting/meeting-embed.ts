import { createDebouncer } from "../../../core/async/debounce";
import { buildElement } from "../../../core/dom/build-element";
import { setAttribute, setChildren } from "../../../core/dom/reconcile";
import type { CallMode } from "../../../core/model/dialogs/modal-state";
import { getMeetBaseUrl } from "../../../core/platform/network/endpoints";
import { meetingApiScriptUrl, meetingHost } from "./meeting-address";
import {
  joinMeeting,
  loadMeetingApi,
  type Meeting,
  type MeetingApiConstructor,
  type MeetingCommand,
} from "./meeting-api";
import { BARE_INTERFACE, buildMeetingConfig, detectCallDeviceProfile } from "./meeting-config";

const FRAME_FALLBACK_MS = 1800;

const CALL_FRAME_ALLOW = "camera; microphone; fullscreen; display-capture; autoplay";
const FRAME_RIGHTS = { allow: CALL_FRAME_ALLOW, referrerpolicy: "no-referrer", allowfullscreen: "true" };

interface MeetingRoom {
  roomName: string;
  mode: CallMode;
  url: string;
  title: string;
}

interface MeetingEmbedOptions {
  /** Shown whenever no meeting is. */
  hero: HTMLElement;
  /** Told of a meeting that has the API; answers what to do on leaving it. */
  onJoin: (meeting: Meeting) => () => void;
}

export function preloadMeetingApi(): void {
  void loadMeetingApi(meetingApiScriptUrl(getMeetBaseUrl()) ?? "");
}

/**
 * Puts the meeting on the surface: through the service's API, or as a plain frame while its script is late or
 * missing. A frame that is inserted again reloads and drops the call, so an unchanged room touches nothing.
 */
export function createMeetingEmbed({ hero, onJoin }: MeetingEmbedOptions) {
  const surface = buildElement("div", { class: "call-surface" }, [hero]);
  const frame = buildElement("iframe", { class: "call-frame", ...FRAME_RIGHTS });
  /** The room that is shown or being mounted. A script that arrives for any other attempt is ignored. */
  let attempt: { key: string; room: MeetingRoom } | null = null;
  let joined: { meeting: Meeting; onLeave: () => void } | null = null;
  let failedKey = "";

  const fallback = createDebouncer(() => attempt && showFrame(attempt.room), FRAME_FALLBACK_MS);

  function leave(): void {
    const left = joined;
    attempt = null;
    joined = null;
    fallback.cancel();
    left?.onLeave();
    left?.meeting.dispose();
  }

  function showHero(): void {
    leave();
    setChildren(surface, [hero]);
  }

  function showFrame({ url, title }: MeetingRoom): void {
    setAttribute(frame, "title", title);
    setAttribute(frame, "src", url);
    setChildren(surface, [frame]);
  }

  async function embedMeeting(room: MeetingRoom): Promise<void> {
    const baseUrl = getMeetBaseUrl();
    const host = meetingHost(baseUrl);
    const scriptUrl = meetingApiScriptUrl(baseUrl);
    const key = `${host}:${room.roomName}:${room.mode}`;
    if (key === attempt?.key) return;
    leave();
    const current = { key, room };
    attempt = current;
    if (!host || !scriptUrl || key === failedKey) return showFrame(room);

    fallback.schedule();
    const Api = await loadMeetingApi(scriptUrl);
    if (attempt !== current) return;
    fallback.cancel();
    if (Api && mountApi(Api, host, room)) return;
    failedKey = key;
    showFrame(room);
  }

  function mountApi(Api: MeetingApiConstructor, host: string, { roomName, mode }: MeetingRoom): boolean {
    const container = buildElement("div", { class: "call-jitsi" });
    // Beside what is shown until the API has started: a plain frame that serves the call outlives a failure here.
    surface.append(container);
    const meeting = joinMeeting(Api, host, {
      roomName,
      parentNode: container,
      width: "100%",
      height: "100%",
      configOverwrite: buildMeetingConfig(mode, detectCallDeviceProfile()),
      interfaceConfigOverwrite: BARE_INTERFACE,
    });
    if (!meeting) return false;
    setChildren(surface, [container]);
    const apiFrame = container.querySelector("iframe");
    for (const [name, value] of Object.entries(FRAME_RIGHTS)) apiFrame?.setAttribute(name, value);
    joined = { meeting, onLeave: onJoin(meeting) };
    return true;
  }

  return { surface, embedMeeting, showHero, run: (command: MeetingCommand) => joined?.meeting.run(command) };
}
