import type { ActionPayload } from "../action-payload";
import type { ChatTarget, RoomKind } from "../chat-target";
import type { HelperDraft } from "../composer";
import type { ChatMessage } from "../message";
import type { ConfirmAction } from "./confirm-action";
import type { ContextMenuPayload } from "./context-menu";

interface WithWarning {
  /** A warning line, set after a failed submit. */
  message?: string;
}

interface RoomDialog extends WithWarning {
  targetKind: RoomKind;
  targetId: string;
  title: string;
}

interface ConfirmModal {
  kind: "confirm";
  title: string;
  message: string;
  confirmLabel?: string;
  cancelLabel?: string;
  danger?: boolean;
  action: ConfirmAction;
}

interface ForwardSelectModal extends WithWarning {
  kind: "forward_select";
  forwardDraft: HelperDraft;
  /** All drafts in chat order; present only when there are several. */
  forwardDrafts?: HelperDraft[];
}

interface SendScheduleModal extends WithWarning {
  kind: "send_schedule";
  target: ChatTarget;
  text: string;
  /** Milliseconds since the epoch. */
  suggestedAt?: number;
  replyDraft?: HelperDraft | null;
  forwardDraft?: HelperDraft | null;
  preserveComposer?: boolean;
  /** Set when the dialog moves a waiting message to a new time. */
  edit?: { key: string; localId: string };
  title?: string;
  confirmLabel?: string;
}

export interface FileSendModal extends WithWarning {
  kind: "file_send";
  files: File[];
  target: ChatTarget;
  caption: string;
  captionDisabled: boolean;
  captionHint: string;
  /** The composer text that became the caption; it goes back on cancel. */
  restoreInput: string | null;
  /** One object URL or null per file, owned by this dialog. Each comes once the file can be read. */
  previewUrls: (Promise<string> | null)[];
}

export interface FileViewerModal {
  kind: "file_viewer";
  fileId?: string;
  url: string;
  name: string;
  size: number;
  mime: string | null;
  caption: string | null;
  autoplay?: true;
  chatKey: string | null;
  /** Indices into the conversation: the shown line and its album neighbours. */
  msgIdx: number | null;
  prevIdx: number | null;
  nextIdx: number | null;
  openedAtMs: number;
  /** The shown line itself. The indices go stale when the list shifts, so every action finds it anew. */
  line?: ChatMessage;
  /** `url` is a thumbnail or a stream: good to look at, but not to save or share. */
  standIn?: true;
}

/** The viewer's media has failed to load, or the user has asked for another try. */
export type RecoveryTrigger = "failure" | "retry";

export type CallMode = "audio" | "video";

export interface CallModalState {
  kind: "call";
  /** Empty while the call is being created, as is `roomName`. */
  callId: string;
  roomName: string;
  mode: CallMode;
  from: string;
  /** A direct call has `to`, a group call `room`. */
  to?: string | null;
  room?: string;
  title: string;
  incoming?: boolean;
  /** A group's call that rings here while others talk already. */
  isUnderWay?: boolean;
  phase: "creating" | "ringing" | "active";
  /** When the phase was entered, in milliseconds. */
  phaseAt: number;
}

/** An open dialog. A changed dialog is a new record. */
export type ModalState =
  | { kind: "welcome" }
  | { kind: "logout" }
  | { kind: "update" }
  | ({ kind: "auth" } & WithWarning)
  | ConfirmModal
  | { kind: "context_menu"; payload: ContextMenuPayload }
  | ForwardSelectModal
  | FileViewerModal
  | { kind: "reactions"; chatKey: string; msgId: number }
  | SendScheduleModal
  | ({ kind: "members_add" } & RoomDialog)
  | ({ kind: "members_remove" } & RoomDialog)
  | ({ kind: "rename"; currentName: string | null } & RoomDialog)
  | FileSendModal
  | ({ kind: "invite_user"; peer: string } & WithWarning)
  | ({ kind: "action"; payload: ActionPayload } & WithWarning)
  | CallModalState;

/** A dialog that is not on the screen: another one covers it, or its place is not on show. */
export interface WaitingDialog {
  dialog: ModalState;
  /** The chat or page where it comes back. */
  place: string;
}

/** The dialog record of one kind, such as `ModalOf<"rename">`. */
export type ModalOf<Kind extends ModalState["kind"]> = Extract<ModalState, { kind: Kind }>;
