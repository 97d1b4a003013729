import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import type { Store } from "../../core/store";
import { authHandlers } from "./account/auth-handlers";
import { pushHandlers } from "./account/push-handlers";
import { sessionsHandlers } from "./account/sessions-handlers";
import { updateHandlers } from "./account/update-handlers";
import type { FrameHandlers, FrameServices } from "./frame-handlers";

/** Each frame type belongs to exactly one group. */
export const HANDLER_GROUPS: readonly FrameHandlers[] = [
  // The account and its sessions
  authHandlers,
  pushHandlers,
  sessionsHandlers,
  updateHandlers,
];

const handlerByType = new Map(HANDLER_GROUPS.flatMap((group) => Object.entries(group)));

/** Applies one frame to the state. A type that no group knows changes nothing. */
export function handleServerMessage(frame: GatewayMessage, store: Store, services: FrameServices): void {
  handlerByType.get(frame.type)?.(frame, { ...services, state: store.get(), patch: (update) => store.set(update) });
}
