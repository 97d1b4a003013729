/**
 * Which dialog is in front, and which wait. Everything opens, changes and closes dialogs through this module: the linter
 * refuses other writes of `modal` and `waitingDialogs`. docs/dialogs.md tells the rules.
 */

import { hasSameFields } from "../../records";
import type { AppState, AuthMode } from "../app-state";
import type { ModalState, WaitingDialog } from "../dialogs/modal-state";
import { selectedConversationKey } from "./selected-chat";

/** What becomes of an open dialog when another comes to the front, or when the user goes to another chat or page. */
const FATES: Record<ModalState["kind"], "closes" | "waits" | "stays"> = {
  context_menu: "closes",
  confirm: "closes",
  reactions: "closes",
  action: "closes",
  file_viewer: "closes",

  // These hold the user's work.
  file_send: "waits",
  send_schedule: "waits",
  forward_select: "waits",
  members_add: "waits",
  members_remove: "waits",
  rename: "waits",
  invite_user: "waits",

  // These cover the whole app.
  call: "stays",
  update: "stays",
  welcome: "stays",
  auth: "stays",
  logout: "stays",
};

/** What a user who is not signed in has in front. */
const SIGN_IN_SCREENS: readonly ModalState["kind"][] = ["welcome", "auth", "logout"];

export function isSignInScreen(dialog: ModalState | null): boolean {
  return dialog !== null && SIGN_IN_SCREENS.includes(dialog.kind);
}

/** Names the chat or page on show. Work that waits there is back on the screen when the user is. */
export function placeOnShow(state: AppState): string {
  const { page, userViewId, groupViewId, boardViewId } = state;
  return page === "main" ? selectedConversationKey(state) : `${page} ${userViewId ?? groupViewId ?? boardViewId}`;
}

/** The dialog in front and all that wait. */
export function openDialogs({ modal, waitingDialogs }: AppState): ModalState[] {
  return [...(modal ? [modal] : []), ...waitingDialogs.map(({ dialog }) => dialog)];
}

export function holdsWork(dialog: ModalState | null): boolean {
  return dialog !== null && FATES[dialog.kind] === "waits";
}

/** Such a dialog lies in front even of the sign-in page. */
export function coversApp(dialog: ModalState | null): boolean {
  return dialog !== null && FATES[dialog.kind] === "stays";
}

/** Whether the dialog is still to be dealt with after what has covered it. */
export function isUnfinished(dialog: ModalState | null): boolean {
  return holdsWork(dialog) || dialog?.kind === "update";
}

/** The user has just asked for the dialog, or is being called: it comes to the front. Work that it covers waits. */
export function withDialog(state: AppState, dialog: ModalState): AppState {
  const { modal } = state;
  if (modal?.kind === "call" && dialog.kind !== "call") return withLateDialog(state, dialog);
  // Asked for once more, a form comes as it was left.
  const form = openDialogs(state).find((open) => holdsWork(open) && hasSameFields(dialog, open));
  if (form && form === modal) return state;
  const others = form ? withoutDialog(state, form) : state;
  return withUpdateFirst({ ...withFrontWaiting(others, placeOnShow(state)), modal: form ?? dialog });
}

/**
 * Nobody has asked for the dialog just now: it closes menus and questions, but waits its turn behind all else. An announced
 * update waits behind them too.
 */
export function withLateDialog(state: AppState, dialog: ModalState, place = placeOnShow(state)): AppState {
  const { modal, waitingDialogs } = state;
  if (openDialogs(state).some((open) => hasSameFields(dialog, open))) return state;
  const givesWay = !modal || (FATES[modal.kind] === "closes" && dialog.kind !== "update");
  if (place === placeOnShow(state) && givesWay) return { ...state, modal: dialog };
  return withUpdateFirst({ ...state, waitingDialogs: [{ dialog, place }, ...waitingDialogs] });
}

/** The dialog stays the same, but has something new to say, such as why a submit was refused. */
export function withDialogChanged<Dialog extends ModalState>(
  state: AppState,
  dialog: Dialog,
  changes: Partial<Dialog>,
): AppState {
  const change = (open: ModalState) => (open === dialog ? { ...dialog, ...changes } : open);
  return {
    ...state,
    modal: state.modal && change(state.modal),
    waitingDialogs: state.waitingDialogs.map((waiting) => ({ ...waiting, dialog: change(waiting.dialog) })),
  };
}

/** Closes the dialog, or the one in front if none is named. What it has covered comes back. */
export function withoutDialog(state: AppState, dialog = state.modal): AppState {
  if (dialog === state.modal) return withNextDialog({ ...state, modal: null });
  return { ...state, waitingDialogs: state.waitingDialogs.filter((waiting) => waiting.dialog !== dialog) };
}

/** The answer to something else, such as an invitation, closes at most the menu from which it was given. */
export function withoutMenu(state: AppState): AppState {
  return state.modal?.kind === "context_menu" ? withoutDialog(state) : state;
}

/** The user has left that place. Menus and questions close, and work waits there. */
export function withPlaceLeft(state: AppState, place: string): AppState {
  const { modal } = state;
  if (modal && FATES[modal.kind] === "stays") return state;
  return withNextDialog(modal ? withFrontWaiting(state, place) : state);
}

/** Takes the dialog off the screen, to wait if the user is not done with it. */
function withFrontWaiting(state: AppState, place: string): AppState {
  const { modal: dialog, waitingDialogs } = state;
  const waits = dialog && isUnfinished(dialog);
  return { ...state, modal: null, waitingDialogs: waits ? [...waitingDialogs, { dialog, place }] : waitingDialogs };
}

const isUpdate = ({ dialog }: WaitingDialog) => dialog.kind === "update";

/** An update concerns the whole app, and so belongs to no place. */
function withNextDialog(state: AppState): AppState {
  const here = placeOnShow(state);
  return withFront(state, (waiting) => isUpdate(waiting) || waiting.place === here);
}

/** A client that is too old to sign in never gets past the sign-in page, so an announced update takes its place. */
function withUpdateFirst(state: AppState): AppState {
  return isSignInScreen(state.modal) ? withFront(state, isUpdate) : state;
}

function withFront(state: AppState, isWanted: (waiting: WaitingDialog) => boolean): AppState {
  const next = state.waitingDialogs.findLast(isWanted);
  if (!next) return state;
  return { ...state, modal: next.dialog, waitingDialogs: state.waitingDialogs.filter((waiting) => waiting !== next) };
}

/** The version that the dialog announced is not announced again. */
export function withUpdateDismissed(state: AppState): AppState {
  return { ...withoutDialog(state), updateDismissedLatest: state.updateLatest };
}

export const SIGN_IN_FIRST = "Сначала войдите или зарегистрируйтесь";

interface AuthModalOptions {
  mode?: AuthMode;
  /** Null clears the status line; leaving it out keeps the line. */
  status?: string | null;
  message?: string;
}

export function signInModeFor(rememberedId: string | null): AuthMode {
  return rememberedId ? "login" : "register";
}

export function withAuthModal(
  state: AppState,
  { mode = state.authMode, status = state.status, message }: AuthModalOptions = {},
): AppState {
  return { ...withDialog(state, { kind: "auth", ...(message && { message }) }), authMode: mode, status: status ?? "" };
}

/** Names the file that the open viewer shows. Its record changes more often, as when a thumbnail gives way to the file. */
export function viewedFileOf({ modal }: AppState): string | null {
  return modal?.kind === "file_viewer" ? (modal.fileId ?? modal.url) : null;
}
