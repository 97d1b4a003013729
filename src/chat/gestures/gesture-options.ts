/*
 * Gathers what the message gestures need into one object, so that they act on the same store and
 * selection and arm the same click guard that the click routing asks.
 */
import type { AppLayout } from "../../core/layout/app-layout";
import type { MsgContextSelection, OpenContextMenu } from "../../core/model/dialogs/context-menu";
import type { ChatSelectionFeature } from "../selection/chat-selection";
import type { ChatClickGuard } from "./click-guard";
import type { ReplyStartOptions } from "./reply-start";

export interface MessageGestureOptions extends ReplyStartOptions {
  layout: Pick<AppLayout, "chat" | "chatHost">;
  coarsePointerMq: Pick<MediaQueryList, "matches">;
  clickGuard: ChatClickGuard;
  selection: ChatSelectionFeature;
  setMsgContextSelection: (selection: MsgContextSelection | null) => void;
  openContextMenu: OpenContextMenu;
}
