import { buildElement } from "../../core/dom/build-element";
import { buildByCopying } from "../../core/dom/reconcile";
import { avatarHue } from "../../core/format/avatar-fallback";
import { getSenderLabel, getUserHandleLabel, NO_LABEL, SELF_LABEL } from "../../core/format/labels";
import type { AppState } from "../../core/model/app-state";
import type { ChatMessage } from "../../core/model/message";
import { getStoredAvatar } from "../../persistence/avatars/avatar-store";
import { renderAvatar } from "../avatar";

export interface Sender {
  /** Empty when the message names nobody. */
  id: string;
  name: string;
  /** Empty when the name already shows it. */
  handle: string;
}

export function describeUser(state: AppState, id: string): Sender {
  const name = getSenderLabel(state, id);
  const handle = getUserHandleLabel(state, id);
  return { id, name, handle: name.includes(handle) ? "" : handle };
}

export function describeSender(state: AppState, { kind, from }: ChatMessage): Sender {
  if (kind !== "out") return describeUser(state, from);
  const self = describeUser(state, state.selfId ?? "");
  return self.name === NO_LABEL ? { ...self, name: SELF_LABEL } : self;
}

function profileLink({ id, name, handle }: Sender) {
  const title = `Профиль: ${name} ${handle}`.trimEnd();
  return { type: "button", "data-action": "user-open", "data-user-id": id, title };
}

const buildSenderLine = buildByCopying((id: string, name: string, handle: string) => {
  const children = [
    buildElement("span", { class: "msg-from-name" }, [name]),
    handle !== "" && buildElement("span", { class: "msg-from-handle" }, [handle]),
  ];
  if (!id) return buildElement("div", { class: "msg-from" }, children);
  return buildElement("button", { class: "msg-from msg-from-btn", ...profileLink({ id, name, handle }) }, children);
});

export function renderSenderLine({ id, name, handle }: Sender): HTMLElement {
  return buildSenderLine(id, name, handle);
}

/** The picture is an argument so that a new one ends the copying of the old. */
const buildSenderAvatar = buildByCopying((id: string, name: string, handle: string, _picture: string | null) => {
  const attributes = { class: "msg-avatar-btn", ...profileLink({ id, name, handle }) };
  return buildElement("div", { class: "msg-avatar" }, [buildElement("button", attributes, [renderAvatar("dm", id)])]);
});

export function renderSenderAvatar({ id, name, handle }: Sender): HTMLElement | null {
  return id ? buildSenderAvatar(id, name, handle, getStoredAvatar("dm", id)) : null;
}

function senderAccentColor(userId: string): string {
  return `hsl(${avatarHue(userId)} 68% 58%)`;
}

export function applySenderAccent(line: HTMLElement, { id }: Sender): void {
  if (!id) return;
  const color = senderAccentColor(id);
  for (const name of ["--msg-accent", "--msg-from-color"]) line.style.setProperty(name, color);
}
