/*
 * Supplies the DOM pieces that profile and form pages share: titled cards, captioned values,
 * labelled controls and the identity row. The build functions return bare elements, and the caller
 * keeps hold of those whose text will change. The identity row instead returns a root with an
 * update function, which writes new values into the same elements.
 */
import { paintAvatar } from "../chat/avatar";
import { type Attributes, buildBlock, buildElement, type Child, classNames } from "../core/dom/build-element";
import { setText } from "../core/dom/reconcile";
import type { AppState } from "../core/model/app-state";
import type { ChatTarget } from "../core/model/chat-target";
import { createChangeDetector } from "../core/same-inputs";

/** A part of a page that keeps itself up to date. */
export interface Section<View = AppState> {
  root: HTMLElement;
  update(view: View): void;
}

export const HEAD_AVATAR_CLASSES = "avatar avatar-xl profile-avatar-btn";
export const NO_HANDLE = "Логин не задан";

export function buildCardTitle(title: string): HTMLElement {
  return buildElement("h2", { class: "profile-card-title" }, [title]);
}

export function buildCard(title: string, content: readonly Child[], extraClass?: string): HTMLElement {
  return buildBlock(classNames("profile-card", extraClass), buildCardTitle(title), ...content);
}

/** A caption with the value, or the values, that it names. */
export function buildFact(label: string, ...values: HTMLElement[]): HTMLElement {
  return buildBlock("profile-field", buildBlock("profile-field-label", label), ...values);
}

export function buildFactValue(extraClass?: string): HTMLElement {
  return buildBlock(classNames("profile-field-value", extraClass));
}

export function buildTextInput(attributes: Attributes): HTMLInputElement {
  // The caller's attributes come last, so they can replace the default class and type.
  return buildElement("input", { class: "modal-input", type: "text", ...attributes });
}

/** A form control under its label. */
export function buildControl(label: string, control: HTMLElement, extraClass?: string): HTMLElement {
  // The label finds its control by id, so the control needs an id, unique in the document, before
  // it is passed in.
  const caption = buildElement("label", { class: "modal-label", for: control.id }, [label]);
  return buildBlock(classNames("field", extraClass), caption, control);
}

interface Identity {
  /** Whose picture to show. */
  target: ChatTarget;
  /**
   * A new number here has the picture painted again even though the target is the same.
   */
  avatarsRev: number;
  name: string;
  handle: string;
  /** Empty leaves the id line blank. */
  id: string;
}

/** The top of a user's or a room's page: picture, name, handle and id. */
export function createIdentityRow(avatar: HTMLElement, ...extras: HTMLElement[]): Section<Identity> {
  const nameLine = buildBlock("profile-name");
  const handleLine = buildBlock("profile-handle");
  const idLine = buildBlock("profile-id");
  const avatarChanged = createChangeDetector();

  function update({ target, avatarsRev, name, handle, id }: Identity): void {
    // Update may run on every state change; the picture is painted again only when the id or the
    // revision differs from the previous call.
    if (avatarChanged(target.id, avatarsRev)) paintAvatar(avatar, target.kind, target.id);
    setText(nameLine, name);
    setText(handleLine, handle);
    // An empty id stays empty instead of leaving a bare "ID: " on the line.
    setText(idLine, id && `ID: ${id}`);
  }

  const lines = buildBlock("profile-head-main", nameLine, handleLine, idLine, ...extras);
  return { root: buildBlock("profile-head-top", avatar, lines), update };
}

export function buildHeadPicture(label: string): HTMLElement {
  // The image role hides the inner content from screen readers, so the label is what names the
  // picture.
  return buildElement("div", { class: HEAD_AVATAR_CLASSES, role: "img", "aria-label": label });
}
