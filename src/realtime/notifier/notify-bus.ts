/*
 * Carries presence, leadership and used-up alerts between the open tabs of one browser. The
 * function that openNotifyBus returns posts on a tab channel and falls back to a storage write
 * where posting fails. What comes in by either way passes through readBusMessage, which rebuilds
 * it field by field, before the callback sees it.
 */
import { deviceStorage } from "../../core/platform/storage";
import { asFlag, asNumber, asRecord, asText, parseJson } from "../../core/readers";
import { openTabChannel } from "../tab-channel";

const BUS_NAME = "tolvira_notify_bus_v1";

export interface TabStamp {
  instance_id: string;
  ts: number;
}

export interface TabPresence extends TabStamp {
  visible: boolean;
  focused: boolean;
}

export type NotifyBusMessage =
  | { type: "presence"; payload: TabPresence }
  | { type: "notified"; payload: { key: string; ts: number } }
  | { type: "leader"; payload: TabStamp }
  | { type: "want_leader"; payload: TabStamp & { visible: boolean } };

export type Broadcast = (message: NotifyBusMessage) => void;

/** Where there is no broadcast channel, a value that is stored and removed again reaches the others as an event. */
export function openNotifyBus(onMessage: (message: NotifyBusMessage) => void): Broadcast {
  function receive(data: unknown): void {
    const message = readBusMessage(data);
    if (message) onMessage(message);
  }

  const channel = openTabChannel(BUS_NAME, receive);
  if (!channel.isOpen) {
    window.addEventListener("storage", ({ key, newValue }) => {
      if (key === BUS_NAME) receive(parseJson(newValue));
    });
  }

  return (message) => {
    if (channel.post(message)) return;
    deviceStorage.setJson(BUS_NAME, message);
    // The browser fires a storage event only when a value changes, so without the removal a
    // message equal to the last one would reach nobody.
    deviceStorage.remove(BUS_NAME);
  };
}

function readBusMessage(data: unknown): NotifyBusMessage | null {
  const { type, payload } = asRecord(data);
  const fields = asRecord(payload);
  // A time that reads as 0 is replaced by the time of receipt, which makes such a message count as
  // fresh.
  const ts = asNumber(fields.ts) || Date.now();
  if (type === "notified") return { type, payload: { key: asText(fields.key), ts } };

  const instance_id = asText(fields.instance_id);
  // Messages of the remaining types are about one tab, so without its id they are dropped;
  // "notified" has left above because it carries none.
  if (!instance_id) return null;
  const visible = asFlag(fields.visible);
  if (type === "presence") return { type, payload: { instance_id, ts, visible, focused: asFlag(fields.focused) } };
  if (type === "want_leader") return { type, payload: { instance_id, ts, visible } };
  return type === "leader" ? { type, payload: { instance_id, ts } } : null;
}
