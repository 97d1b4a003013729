/*
 * Works out who wrote a message and whom it quotes, and draws the parts of a bubble that show a
 * person: name line, avatar button and accent colour. `describePeople` reads the chat state and
 * passes each description through a map shared by the whole module, which hands back the earlier
 * object while nothing has changed. The drawing functions take that finished description and never
 * the state.
 */
import { buildBlock, buildElement } from "../../core/dom/build-element";
import { buildByCopying } from "../../core/dom/reconcile";
import { requireElement } from "../../core/dom/require-element";
import { avatarHue } from "../../core/format/avatar-fallback";
import { getSenderLabel, getUserHandleLabel, NO_LABEL, SELF_LABEL } from "../../core/format/labels";
import type { ChatMessage } from "../../core/model/message";
import { hasSameFields } from "../../core/records";
import { getStoredAvatar } from "../../persistence/avatars/avatar-store";
import { renderAvatar } from "../avatar";
import type { ChatState } from "../chat-view";

export interface Sender {
  /** Empty when the message names nobody. */
  id: string;
  name: string;
  /** Empty when the name already shows it. */
  handle: string;
  /**
   * The drawing here goes by id and does not read this, but it takes part in the comparison in
   * `asKnown`, so a changed picture yields a new object.
   */
  picture: string | null;
}

export interface MessagePeople {
  sender: Sender;
  /** Who wrote the message that this one answers or forwards. */
  quoted: Sender | null;
}

function describeUser(state: ChatState, id: string): Sender {
  const name = getSenderLabel(state, id);
  const handle = getUserHandleLabel(state, id);
  return { id, name, handle: name.includes(handle) ? "" : handle, picture: id ? getStoredAvatar("dm", id) : null };
}

function describeSender(state: ChatState, { kind, from }: ChatMessage): Sender {
  // An outgoing message is described from `selfId`, not from its own `from`, and falls back to the
  // self label when no name is known.
  if (kind !== "out") return describeUser(state, from);
  const self = describeUser(state, state.selfId ?? "");
  return self.name === NO_LABEL ? { ...self, name: SELF_LABEL } : self;
}

const known = new Map<string, Sender>();

/** Gives the same object until something about the person changes, so that people can be compared by identity. */
function asKnown(person: Sender): Sender {
  const former = known.get(person.id);
  if (former && hasSameFields(former, person)) return former;
  known.set(person.id, person);
  return person;
}

export function describePeople(state: ChatState, message: ChatMessage): MessagePeople {
  // The reply comes before the forward, as in `messageRefKind`, so the person described belongs to
  // the ref that is drawn.
  const ref = message.reply ?? message.forward;
  return {
    sender: asKnown(describeSender(state, message)),
    quoted: ref ? asKnown(describeUser(state, ref.from ?? "")) : null,
  };
}

function profileLink({ id, name, handle }: Sender) {
  // An empty handle would leave a space at the end, which `trimEnd` removes.
  const title = `Профиль: ${name} ${handle}`.trimEnd();
  return { type: "button", "data-action": "user-open", "data-user-id": id, title };
}

export function renderSenderLine(sender: Sender): HTMLElement {
  const children = [
    buildElement("span", { class: "msg-from-name" }, [sender.name]),
    sender.handle !== "" && buildElement("span", { class: "msg-from-handle" }, [sender.handle]),
  ];
  // Without an id there is no profile to open, so the line is a plain div rather than a button.
  if (!sender.id) return buildElement("div", { class: "msg-from" }, children);
  return buildElement("button", { class: "msg-from msg-from-btn", ...profileLink(sender) }, children);
}

export function renderSenderAvatar(sender: Sender): HTMLElement | null {
  if (!sender.id) return null;
  const attributes = { class: "msg-avatar-btn", ...profileLink(sender) };
  return buildBlock("msg-avatar", buildElement("button", attributes, [renderAvatar("dm", sender.id)]));
}

function senderAccentColor(userId: string): string {
  // Only the hue depends on the id; fixed saturation and lightness keep all accents equally
  // strong.
  return `hsl(${avatarHue(userId)} 68% 58%)`;
}

export function applySenderAccent(line: HTMLElement, { id }: Sender): void {
  if (!id) return;
  const color = senderAccentColor(id);
  for (const name of ["--msg-accent", "--msg-from-color"]) line.style.setProperty(name, color);
}

/**
 * The frame depends on the class name and the sender alone. Anything specific to one message
 * belongs in the body afterwards, not in here.
 */
const copyBubbleFrame = buildByCopying((className: string, sender: Sender) => {
  const attributes = { class: className, role: "group", "aria-label": sender.name };
  const body = buildBlock("msg-body", renderSenderLine(sender));
  const line = buildElement("div", attributes, [renderSenderAvatar(sender), body]);
  applySenderAccent(line, sender);
  return line;
});

/** What all the bubbles of one sender share: the line with its accent and avatar, and the body with the name. */
export function renderBubbleFrame(className: string, sender: Sender) {
  const line = copyBubbleFrame(className, sender);
  // The callback hands back only the line, so the body is looked up inside it.
  return { line, body: requireElement(line, ".msg-body") };
}
