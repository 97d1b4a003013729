// Everything that the drawing of a message reads, as values that can be compared by identity.
// Whoever makes a bubble read more of the state adds it here, or the bubble will not follow it.

import type { AppState } from "../../core/model/app-state";
import type { ChatMessage } from "../../core/model/message";
import { getStoredAvatar } from "../../persistence/avatars/avatar-store";
import { formatDeliveryStatusTitle } from "../bubble/message-meta";
import { describeSender, describeUser, type Sender } from "../bubble/sender";
import type { AttachmentInfo } from "../media/attachment-info";

function userInputs({ id, name, handle }: Sender): unknown[] {
  return [id, name, handle, id && getStoredAvatar("dm", id)];
}

/** Without the transfer's progress, which is written into the drawn line instead. */
function fileInputs({ transfer, offer, ...plain }: AttachmentInfo): unknown[] {
  return [...Object.values(plain), offer?.id, transfer?.localId, transfer?.status];
}

export function messageInputs(state: AppState, message: ChatMessage, info: AttachmentInfo | null): unknown[] {
  const quoted = (message.reply ?? message.forward)?.from;
  return [
    message,
    // The title of a scheduled message changes with the clock.
    formatDeliveryStatusTitle(message),
    ...userInputs(describeSender(state, message)),
    ...(quoted ? userInputs(describeUser(state, quoted)) : []),
    ...(info ? fileInputs(info) : []),
  ];
}
