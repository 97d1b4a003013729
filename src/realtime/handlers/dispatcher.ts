/*
 * Brings each server frame to the handler for its type. The groups are flattened into one map when
 * the module loads, and handleServerMessage looks the type up there and calls the handler with a
 * context built for that frame. Handlers read the state from the context and change it through
 * patch, which writes to the store.
 */
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import type { Store } from "../../core/store";
import { authHandlers } from "./account/auth-handlers";
import { pushHandlers } from "./account/push-handlers";
import { sessionsHandlers } from "./account/sessions-handlers";
import { updateHandlers } from "./account/update-handlers";
import type { FrameContext, FrameHandlers, FrameServices } from "./frame-handlers";
import { acknowledgementHandlers } from "./messages/acknowledgements";
import { historyHandlers } from "./messages/history-handlers";
import { messageChangeHandlers } from "./messages/message-changes";
import { newMessageHandlers } from "./messages/new-message";
import { avatarHandlers } from "./people/avatar-handlers";
import { chatPrefsHandlers } from "./people/chat-prefs-handlers";
import { contactRequestHandlers } from "./people/contact-request-handlers";
import { profileHandlers } from "./people/profile-handlers";
import { rosterHandlers } from "./people/roster-handlers";
import { searchHandlers } from "./people/search-handlers";
import { clearedChatHandlers } from "./rooms/cleared-chat-handlers";
import { invitationHandlers } from "./rooms/invitation-handlers";
import { roomListHandlers } from "./rooms/room-list-handlers";
import { roomResultHandlers } from "./rooms/room-result-handlers";

/** Each frame type belongs to exactly one group. */
export const HANDLER_GROUPS: readonly FrameHandlers[] = [
  // The account and its sessions
  authHandlers,
  pushHandlers,
  sessionsHandlers,
  updateHandlers,
  // Messages
  newMessageHandlers,
  messageChangeHandlers,
  acknowledgementHandlers,
  historyHandlers,
  // People
  avatarHandlers,
  chatPrefsHandlers,
  contactRequestHandlers,
  profileHandlers,
  rosterHandlers,
  searchHandlers,
  // Groups and boards
  clearedChatHandlers,
  invitationHandlers,
  roomListHandlers,
  roomResultHandlers,
];

/**
 * If two groups had the same type, the later one would silently replace the earlier. A Map also
 * finds nothing for a type such as "constructor", which a plain object would inherit.
 */
const handlerByType = new Map(HANDLER_GROUPS.flatMap((group) => Object.entries(group)));

/**
 * The state is read once, before the handler runs, so it does not show what the handler patches
 * afterwards. A change that depends on the latest values should pass a function to patch. The
 * services are spread first, so they cannot replace state or patch.
 */
export function frameContext(store: Store, services: FrameServices): FrameContext {
  return { ...services, state: store.get(), patch: (update) => store.set(update) };
}

/** Applies one frame to the state. A type that no group knows changes nothing. */
export function handleServerMessage(frame: GatewayMessage, store: Store, services: FrameServices): void {
  handlerByType.get(frame.type)?.(frame, frameContext(store, services));
}
